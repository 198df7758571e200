import { useRead } from '../../engine/reads/use-read.ts'

/** What a finished run could be called; null when its model has no name that people read. */
export const useTitleSuggestion = (runKey: string | undefined): string | null | undefined =>
  useRead(runKey ? ['benchmark-title', runKey] : null, async () => {
    const answer = await window.desktopBridge.benchmarkPublishSuggestion(runKey!)
    return answer ? answer.title || null : undefined
  }).data
