import { createRequests } from '../requests.ts'

/** Opens a chat's loop, if that chat is drawn. The request is the chat's id. */
export const { register: onLoopPanelRequest, ask: requestLoopPanel } = createRequests<string>()
