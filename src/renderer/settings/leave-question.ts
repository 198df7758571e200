import { createContext, use, useEffect, useRef } from 'react'

export interface LeaveQuestion {
  /** Answers whether the panel may go. */
  ask: () => Promise<boolean>
}

export const LeaveQuestionContext = createContext<(question: LeaveQuestion | undefined) => void>(() => {})

/** While a panel holds unsaved text, the settings ask its question before Escape closes them or another tab opens. */
export function useLeaveQuestion(isUnsaved: boolean, ask: LeaveQuestion['ask']) {
  const tell = use(LeaveQuestionContext)
  const newest = useRef(ask)
  newest.current = ask
  useEffect(() => {
    if (!isUnsaved) return
    tell({ ask: () => newest.current() })
    return () => tell(undefined)
  }, [isUnsaved, tell])
}
