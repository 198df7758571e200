import type { MemoryFit, MlxEngineStatus } from '../../../shared/protocol/mlx-engine/status.ts'

type Status = MlxEngineStatus | null | undefined

/** The fit by which the memory gate refused the last start. */
export const refusingGateFit = (status: Status) => (status?.gateFit?.verdict === 'block' ? status.gateFit : null)

/** The gate judged when the start was asked for; the mount's fit is judged now. */
export const fitForFigures = (gateFit: MemoryFit, mountFit: MemoryFit | null | undefined) =>
  mountFit?.modelId === gateFit.modelId ? mountFit : gateFit

export function gateVerdictOf(status: Status): { verdict: string; message: string | null } | null {
  if (status?.gateFit) {
    const { verdict, message } = fitForFigures(status.gateFit, status.mountFit)
    return { verdict, message }
  }
  return status?.gateVerdict ? { verdict: status.gateVerdict, message: status.gateMessage ?? null } : null
}

/** The port of an error which says that something else holds it. */
export function strayListenerPortOf(text: string | null | undefined): number | null {
  const port = text?.match(/^port (\d+) has an unsupervised listener/)?.[1]
  return port ? Number(port) : null
}
