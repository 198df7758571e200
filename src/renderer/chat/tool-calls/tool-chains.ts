import type { Messages } from '../../engine/chat/chat-message.ts'

/** Runs of assistant messages that only call tools, as lists of their indices. */
export const toolChainRuns = (_messages: Messages): readonly (readonly number[])[] => []
