import type { LoopAnswer, LoopRead, LoopSettings, LoopTemplate, TickRefusal } from '../../../shared/protocol/loops.ts'
import type { Methods } from '../../../shared/protocol/methods.ts'
import { getEngineClient } from '../connection/engine-connection.ts'

export type LoopControlAction = Methods['_marlo/unstable/loops/control']['params']['action']

const marlo = async () => (await getEngineClient()).marlo

export const loopsGet = async (sessionId: string): Promise<LoopRead> => (await marlo()).loopsGet_unstable({ sessionId })

export const loopsStart = async (sessionId: string, settings: LoopSettings): Promise<LoopAnswer> =>
  (await marlo()).loopsStart_unstable({ sessionId, ...settings })

export const loopsUpdate = async (sessionId: string, patch: LoopSettings): Promise<LoopAnswer> =>
  (await marlo()).loopsUpdate_unstable({ sessionId, patch })

export const loopsControl = async (sessionId: string, action: LoopControlAction): Promise<LoopAnswer> =>
  (await marlo()).loopsControl_unstable({ sessionId, action })

export async function tickRefused(sessionId: string, loopId: string, n: number, reason: TickRefusal): Promise<void> {
  await (await marlo()).loopsTickRefused_unstable({ sessionId, loopId, n, reason })
}

export async function loopsReady(sessionId: string): Promise<void> {
  await (await marlo()).loopsReady_unstable({ sessionId })
}

export const loopsWake = async () => (await marlo()).loopsWake_unstable({})

export const loopsTemplates = async (): Promise<LoopTemplate[]> =>
  (await (await marlo()).loopsTemplates_unstable({})).templates
