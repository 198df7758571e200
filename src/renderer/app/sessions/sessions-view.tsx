import { useCallback } from 'react'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { SessionListView } from './session-list-view.tsx'

export default function SessionsView() {
  const setView = useViewNavigation()
  const open = useCallback(
    (resumeSessionId: string) => setView('pair', { disableAnimation: true, resumeSessionId }),
    [setView],
  )
  return <SessionListView onSelectSession={open} />
}
