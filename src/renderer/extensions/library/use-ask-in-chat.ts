import { useStartSessionFromPrompt } from '../../foundation/sessions/use-start-session-from-prompt.ts'

/**
 * Returns a function that opens a chat about an item. Its promise always resolves. A failure is logged as an unhandled
 * error instead.
 */
export function useAskInChat(): (prompt: string) => Promise<void> {
  const startSession = useStartSessionFromPrompt()
  return (prompt) => new Promise((ended) => void startSession(prompt).finally(ended))
}
