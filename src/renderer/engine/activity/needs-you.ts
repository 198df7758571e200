import type { NeedsYouItem } from '../../../shared/protocol/session-activity.ts'

/** What the chat sends to the agent when the person has answered one of its questions. */
export const needsYouAnswerText = (question: string, answer: string) =>
  `Answer to your question "${question.trim()}": ${answer.trim()}`

/** Where the words that an option repeats end: "Yes" is no option beside "Yes, go ahead". */
const NEXT_PART = /^\s*([.;:,!?(]|[—–]\s)/

/** The options of a question that say something else than its recommended answer. */
export function optionsBesideRecommended({
  options,
  recommendedAnswer,
}: Pick<NeedsYouItem, 'options' | 'recommendedAnswer'>): string[] {
  const recommended = recommendedAnswer.trim().toLowerCase()
  return options.filter((option) => {
    const text = option.trim().toLowerCase()
    if (!text || text === recommended) return false
    return !(recommended.startsWith(text) && NEXT_PART.test(recommended.slice(text.length)))
  })
}

export const resumeSessionPath = (sessionId: string) => `/pair?resumeSessionId=${encodeURIComponent(sessionId)}`

export function openSessionResume(sessionId: string) {
  const hash = `#${resumeSessionPath(sessionId)}`
  if (window.location.hash !== hash) window.location.hash = hash
}
