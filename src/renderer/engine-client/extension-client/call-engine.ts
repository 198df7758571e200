import { fillMissingFields } from '../../../shared/protocol/fill-missing-fields.ts'
import type { InterruptingMethod } from '../../../shared/protocol/interrupting-methods.ts'
import { type Methods, methods, type RawResult } from '../../../shared/protocol/methods.ts'
import type { AnySchema } from '../../../shared/protocol/schema.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import type { HarmlessMethod } from './extension-client.ts'
import type { PermitFor } from './interrupt-permit.ts'

/**
 * Calls a method that can interrupt a running answer. The caller has to pass a `permit`, which is the permission to do
 * so.
 */
export async function callInterruptingMethod<M extends InterruptingMethod>(
  permit: PermitFor<M>,
  method: M,
  params: Methods[M]['params'],
): Promise<Methods[M]['result']> {
  const answered = await (await getEngineClient()).extMethod(method, params, permit)
  const { answer }: { answer: AnySchema | string } = methods[method]
  return (typeof answer === 'string' ? answered : fillMissingFields(answer, answered)) as Methods[M]['result']
}

/**
 * Calls one of the "lenient" methods, whose responses may be incomplete. Missing members are replaced with defaults. To
 * tell a missing member from its default, pass a schema without that member, or ask for the `raw` response. All other
 * methods are called through `(await getEngineClient()).marlo`, which validates their responses. For methods that can
 * interrupt an answer, use `callInterruptingMethod`.
 */
export async function callEngine<M extends HarmlessMethod>(
  method: M,
  params: Methods[M]['params'],
  answer: 'raw',
): Promise<RawResult<M>>
export async function callEngine<M extends HarmlessMethod>(
  method: M,
  params: Methods[M]['params'],
  answer?: AnySchema,
): Promise<Methods[M]['result']>
export async function callEngine(
  method: HarmlessMethod,
  params: Methods[HarmlessMethod]['params'],
  answer: AnySchema | string = methods[method].answer,
) {
  const given = await (await getEngineClient()).extMethod(method, params)
  return typeof answer === 'string' ? given : fillMissingFields(answer, given)
}
