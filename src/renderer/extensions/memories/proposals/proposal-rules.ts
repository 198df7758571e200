import type { MemoryProposal } from '../../../../shared/protocol/memory-proposals.ts'
import type { Messages } from '../../../engine/chat/chat-message.ts'
import { createLatest } from '../../../stores/latest.ts'

/** In code points. The engine cuts a longer text when it files it. */
export const MEMORY_PROPOSAL_MAX_CHARS = 350
const MEMORY_PROPOSAL_POLL_MS = 3000
const MEMORY_PROPOSAL_POLL_LIMIT = 12

export const isCutMemoryProposal = ({ state, text }: MemoryProposal) =>
  state === 'open' && [...text].length >= MEMORY_PROPOSAL_MAX_CHARS

/** In Unix seconds. */
export const lastQuestionTime = (messages: Messages): number | undefined =>
  messages.findLast(
    ({ role, metadata, content }) =>
      role === 'user' && metadata.userVisible && content.some(({ type }) => type === 'text'),
  )?.created

/** What another chat of the project has proposed shows only until the person asks something new here. */
export const visibleProposals = (listed: readonly MemoryProposal[], sessionId: string, lastQuestionAt = 0) =>
  listed.filter(
    ({ state, key, createdAt }) =>
      (state === 'open' || state === 'expired') && (key === sessionId || createdAt >= lastQuestionAt),
  )

/** A save is answered without a failure also when the proposal has expired, or was declined in another window. */
export function whyNotSaved({ proposal, outcome }: { proposal?: MemoryProposal | null; outcome?: string | null }) {
  const state = proposal?.state
  if (state === 'declined' || state === 'expired') return outcome || `It was ${state} already.`
}

interface Poll {
  /** What is shown when the polling begins. */
  shown: readonly MemoryProposal[]
  /** Answers what the chat is to show. */
  read: () => Promise<readonly MemoryProposal[]>
  show: (proposals: readonly MemoryProposal[]) => void
}

/** A proposal is filed some time after its turn: reads until a new one is open, or often enough. Answers its end. */
export function pollProposals({ shown, read, show }: Poll): () => void {
  const known = new Set(shown.map(({ id }) => id))
  const latest = createLatest<readonly MemoryProposal[]>((proposals) => {
    show(proposals)
    if (!proposals.some(({ id, state }) => state === 'open' && !known.has(id))) pollLater()
  }, pollLater)
  let left = MEMORY_PROPOSAL_POLL_LIMIT
  let timer: ReturnType<typeof setTimeout> | undefined

  function poll() {
    left--
    latest.ask(read).catch(() => {})
  }
  function pollLater() {
    if (left > 0) timer = setTimeout(poll, MEMORY_PROPOSAL_POLL_MS)
  }
  poll()
  return () => {
    latest.drop()
    clearTimeout(timer)
  }
}
