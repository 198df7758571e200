import { createRequestChannel } from '../request-channel.ts'

/**
 * A channel for requests to open the panel of a chat's loop. A request is the id of that chat, which has to be mounted.
 */
export const { register: onLoopPanelRequest, ask: requestLoopPanel } = createRequestChannel<string>()
