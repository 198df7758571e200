import type { CuttingMethod } from '../../../shared/protocol/cutting-methods.ts'
import { filledIn } from '../../../shared/protocol/filled-in.ts'
import { type Methods, methods, type RawResult } from '../../../shared/protocol/methods.ts'
import type { AnySchema } from '../../../shared/protocol/schema.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import type { HarmlessMethod } from './extension-client.ts'
import type { LeaveFor } from './leaves.ts'

/** The way to the methods that can cut an answer, with the leave to do so. */
export async function askEngineToCut<M extends CuttingMethod>(
  leave: LeaveFor<M>,
  method: M,
  params: Methods[M]['params'],
): Promise<Methods[M]['result']> {
  const answered = await (await getEngineClient()).extMethod(method, params, leave)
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
