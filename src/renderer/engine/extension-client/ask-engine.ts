import { filledIn } from '../../../shared/protocol/filled-in.ts'
import { type MethodName, type Methods, methods } from '../../../shared/protocol/methods.ts'
import type { AnySchema } from '../../../shared/protocol/schema.ts'
import { getEngineClient } from '../connection/engine-connection.ts'

/**
 * An extension method whose answer is not refused for what it lacks: that is filled in. A caller who must tell a
 * missing member from its default gives a schema that leaves it out.
 */
export async function askEngine<M extends MethodName>(
  method: M,
  params: Methods[M]['params'],
  answer: AnySchema | string = methods[method].answer,
): Promise<Methods[M]['result']> {
  const given = await (await getEngineClient()).extMethod(method, params)
  return (typeof answer === 'string' ? given : filledIn(answer, given)) as Methods[M]['result']
}
