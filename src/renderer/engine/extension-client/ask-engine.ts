import { filledIn } from '../../../shared/protocol/filled-in.ts'
import { type Methods, methods, type RawResult } from '../../../shared/protocol/methods.ts'
import type { AnySchema } from '../../../shared/protocol/schema.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import type { LenientMethod } from './extension-client.ts'

/**
 * The way to the lenient methods, whose answers are not refused for what they lack: that is filled in. A caller who must
 * tell a missing member from its default gives a schema that leaves it out, or takes the answer `raw`. All other methods
 * are calls of `(await getEngineClient()).marlo`, whose answers are checked.
 */
export async function askEngine<M extends LenientMethod>(
  method: M,
  params: Methods[M]['params'],
  answer: 'raw',
): Promise<RawResult<M>>
export async function askEngine<M extends LenientMethod>(
  method: M,
  params: Methods[M]['params'],
  answer?: AnySchema,
): Promise<Methods[M]['result']>
export async function askEngine(
  method: LenientMethod,
  params: Methods[LenientMethod]['params'],
  answer: AnySchema | string = methods[method].answer,
) {
  const given = await (await getEngineClient()).extMethod(method, params)
  return typeof answer === 'string' ? given : filledIn(answer, given)
}
