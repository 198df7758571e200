import { filledIn } from '../../../shared/protocol/filled-in.ts'
import { type Methods, methods, type RawResult } from '../../../shared/protocol/methods.ts'
import type { AnySchema } from '../../../shared/protocol/schema.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import type { LenientMethod } from './extension-client.ts'

declare const given: unique symbol

/** What the person, or the moment, allows. `serving/cut-guard/` gives it. */
export interface LeaveToCut {
  readonly [given]: true
}

/** A chat's own leave: the engine lets running answers finish before it loads a node for it. */
export interface ChatsLeave {
  sessionId: string
}

/** Each of these starts, stops or swaps a model, and so can cut somebody's answer. */
interface Leaves {
  '_marlo/unstable/mlxEngine/mount': LeaveToCut
  '_marlo/unstable/mlxEngine/unmount': LeaveToCut
  '_marlo/unstable/mlxEngine/distributedStart': LeaveToCut
  '_marlo/unstable/mlxEngine/distributedStop': LeaveToCut
  '_marlo/unstable/mlxEngine/remoteSingleStart': LeaveToCut
  '_marlo/unstable/mlxEngine/remoteSingleStop': LeaveToCut
  '_marlo/unstable/nodes/ensureServing': LeaveToCut | ChatsLeave
}

export type HarmlessMethod = Exclude<LenientMethod, keyof Leaves>

/** The way to the methods that can cut an answer, with the leave to do so. */
export async function askEngineToCut<M extends keyof Leaves>(
  _leave: Leaves[M],
  method: M,
  params: Methods[M]['params'],
): Promise<Methods[M]['result']> {
  const answered = await (await getEngineClient()).extMethod(method, params)
  const { answer }: { answer: AnySchema | string } = methods[method]
  return (typeof answer === 'string' ? answered : filledIn(answer, answered)) as Methods[M]['result']
}

/**
 * The way to all other lenient methods, whose answers are not refused for what they lack: that is filled in. A caller who
 * must tell a missing member from its default gives a schema that leaves it out, or takes the answer `raw`. The methods
 * that are not lenient are calls of `(await getEngineClient()).marlo`, whose answers are checked.
 */
export async function askEngine<M extends HarmlessMethod>(
  method: M,
  params: Methods[M]['params'],
  answer: 'raw',
): Promise<RawResult<M>>
export async function askEngine<M extends HarmlessMethod>(
  method: M,
  params: Methods[M]['params'],
  answer?: AnySchema,
): Promise<Methods[M]['result']>
export async function askEngine(
  method: HarmlessMethod,
  params: Methods[HarmlessMethod]['params'],
  answer: AnySchema | string = methods[method].answer,
) {
  const given = await (await getEngineClient()).extMethod(method, params)
  return typeof answer === 'string' ? given : filledIn(answer, given)
}
