import { createContext } from 'react'
import type { LoopRecord } from '../../../shared/protocol/loops.ts'

/** The loop that works in a chat, for everything inside it. Nothing provides it where loops cannot be made. */
export interface ChatLoop {
  sessionId: string
  loop?: LoopRecord
  /** Reads the loop again. */
  reload: () => void
}

export const ChatLoopContext = createContext<ChatLoop | null>(null)
