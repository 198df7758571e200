import { useStartSessionFromPrompt } from '../../foundation/sessions/use-start-session-from-prompt.ts'

/** Opens a chat about an item, and resolves when that has ended, however: a failure is the page's to log. */
export function useAsk(): (prompt: string) => Promise<void> {
  const startSession = useStartSessionFromPrompt()
  return (prompt) => new Promise((ended) => void startSession(prompt).finally(ended))
}
