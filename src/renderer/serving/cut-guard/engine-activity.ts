import { type EngineSnapshot, isEngineSnapshot } from '../../../shared/engine-status/engine-snapshot.ts'
import { type InFlightSummary, inFlightSummary } from '../../../shared/engine-status/in-flight-summary.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { usePush } from '../../foundation/window/use-push.ts'

/** What the engine does at this moment, as the main process knows it; null when it cannot tell. */
export async function readEngineActivity(): Promise<EngineSnapshot | null> {
  try {
    return await window.desktopBridge.mlxEngineActivity()
  } catch {
    return null
  }
}

/** The requests that the engine is answering. */
export function useEngineInflight(): InFlightSummary | null {
  const { data, take } = useRead(['engine-inflight'], async () => inFlightSummary(await readEngineActivity()))
  usePush('mlx-engine-snapshot', (snapshot) => isEngineSnapshot(snapshot) && take(() => inFlightSummary(snapshot)))
  return data ?? null
}
