import type { LoopRecord } from '../../../shared/protocol/loops.ts'
import { createRequests } from '../requests.ts'

export interface StartLoopRequest {
  sessionId: string
  mode: 'start' | 'edit'
  /** What the new loop is to do. */
  goal?: string
  /** The loop to edit, or to take the settings from. */
  from?: LoopRecord
}

/** A dialog takes the requests of its own chat. */
export const { register: registerStartLoopDialog, ask: requestStartLoopDialog } = createRequests<StartLoopRequest>()
