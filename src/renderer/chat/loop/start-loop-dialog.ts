import { createRequests } from '../requests.ts'

export interface StartLoopRequest {
  sessionId: string
  mode: 'start' | 'edit'
  goal?: string
  from?: string
}

/** A dialog takes the requests of its own chat. */
export const { register: registerStartLoopDialog, ask: requestStartLoopDialog } = createRequests<StartLoopRequest>()
