import type { LoopAnswer, LoopRead, LoopSettings, LoopTemplate, TickRefusal } from '../../../shared/protocol/loops.ts'
import type { Methods } from '../../../shared/protocol/methods.ts'
import { getEngineClient } from '../connection/engine-connection.ts'

export type LoopControlAction = Methods['_marlo/unstable/loops/control']['params']['action']

const getMarloClient = async () => (await getEngineClient()).marlo

export const readLoop = async (sessionId: string): Promise<LoopRead> =>
  (await getMarloClient()).loopsGet_unstable({ sessionId })

export const startLoop = async (sessionId: string, settings: LoopSettings): Promise<LoopAnswer> =>
  (await getMarloClient()).loopsStart_unstable({ sessionId, ...settings })

export const updateLoop = async (sessionId: string, patch: LoopSettings): Promise<LoopAnswer> =>
  (await getMarloClient()).loopsUpdate_unstable({ sessionId, patch })

export const controlLoop = async (sessionId: string, action: LoopControlAction): Promise<LoopAnswer> =>
  (await getMarloClient()).loopsControl_unstable({ sessionId, action })

export async function reportTickRefused(
  sessionId: string,
  loopId: string,
  n: number,
  reason: TickRefusal,
): Promise<void> {
  await (await getMarloClient()).loopsTickRefused_unstable({ sessionId, loopId, n, reason })
}

export async function reportLoopsReady(sessionId: string): Promise<void> {
  await (await getMarloClient()).loopsReady_unstable({ sessionId })
}

export const wakeLoops = async () => (await getMarloClient()).loopsWake_unstable({})

export const listLoopTemplates = async (): Promise<LoopTemplate[]> =>
  (await (await getMarloClient()).loopsTemplates_unstable({})).templates
