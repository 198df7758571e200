import { createContext } from 'react'
import type { LoopRecord } from '../../../shared/protocol/loops.ts'
import type { LoopCommand } from '../../engine/loops/loop-command.ts'

/** The loop that works in a chat, for everything inside it. Nothing provides it where loops cannot be made. */
export interface ChatLoop {
  sessionId: string
  loop?: LoopRecord
  /** Reads the loop again. */
  reload: () => void
  /** Carries out a /loop command about the loop that there is, and answers what came of it. */
  command: (command: LoopCommand) => Promise<LoopReply>
}

export interface LoopReply {
  text: string
  refused: boolean
}

export const ChatLoopContext = createContext<ChatLoop | null>(null)
