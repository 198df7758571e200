import { createContext, use, useEffect, useRef } from 'react'
import { useUnsavedWork } from '../foundation/navigation/unsaved-work.ts'

export interface LeaveQuestion {
  /** Answers whether the panel may go. */
  ask: () => Promise<boolean>
}

export const LeaveQuestionContext = createContext<(question: LeaveQuestion | undefined) => void>(() => {})

/** While a panel holds unsaved text, the settings ask its question before another tab opens. Leaving them asks too. */
export function useLeaveQuestion(isUnsaved: boolean, title: string, ask: LeaveQuestion['ask']) {
  useUnsavedWork(() => isUnsaved, { title: () => title })
  const tell = use(LeaveQuestionContext)
  const newest = useRef(ask)
  newest.current = ask
  useEffect(() => {
    if (!isUnsaved) return
    tell({ ask: () => newest.current() })
    return () => tell(undefined)
  }, [isUnsaved, tell])
}
