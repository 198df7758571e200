import { useLocation } from 'react-router'

/** The chat that the window shows now. */
export function useShownChatId(): string | null {
  const { pathname, search } = useLocation()
  return pathname === '/pair' ? new URLSearchParams(search).get('resumeSessionId') : null
}
