import { useEffect, useState } from 'react'

/** What a finished run could be called; null when its model has no name that people read. */
export function useTitleSuggestion(runKey: string | undefined): string | null | undefined {
  const [suggestion, setSuggestion] = useState<{ runKey: string; title: string | null }>()
  useEffect(() => {
    if (!runKey) return
    let isWanted = true
    window.desktopBridge.benchmarkPublishSuggestion(runKey).then(
      (answer) => isWanted && answer && setSuggestion({ runKey, title: answer.title || null }),
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [runKey])
  return suggestion?.runKey === runKey ? suggestion?.title : undefined
}
