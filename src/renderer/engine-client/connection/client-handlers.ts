import { type EngineNotifications, engineNotifications, engineRequests } from '../../../shared/protocol/engine-calls.ts'
import type { HandlersOf } from '../../../shared/protocol/method.ts'
import { validate } from '../../../shared/protocol/validate.ts'
import { createMethodNotFoundError, type IncomingDispatcher } from './json-rpc-connection.ts'

/** Handles what the engine sends, by method. Requests without a handler are rejected, and notifications ignored. */
export type ClientHandlers = Partial<HandlersOf<typeof engineRequests>> & {
  [N in keyof EngineNotifications]?: (notice: EngineNotifications[N]) => void
}

type AnyHandler = ((given: unknown) => unknown) | undefined

/** Validates what the engine sends, and passes it to its handler. */
export const createRequestDispatcher = (handlers: ClientHandlers): IncomingDispatcher => ({
  request: async (method, params) => {
    const known = method as keyof typeof engineRequests
    const handle = Object.hasOwn(engineRequests, method) && (handlers[known] as AnyHandler)
    if (!handle) throw createMethodNotFoundError(`unhandled ext method: ${method}`)
    return handle(validate(engineRequests[known].params, params, 'The question'))
  },
  notification: (method, params) => {
    const known = method as keyof EngineNotifications
    if (Object.hasOwn(engineNotifications, method))
      (handlers[known] as AnyHandler)?.(validate(engineNotifications[known], params, 'The notice'))
    else if (method !== 'elicitation/complete') console.warn(`Unhandled Vesk notification ${method}`, params)
  },
})
