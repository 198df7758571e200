import {
  type Decided,
  type DeskAsk,
  type DeskDecision,
  type DeskDraft,
  isPendingDraft,
  type VevevDeskNews,
  type VevevTickRecord,
} from '../../../../shared/agent-desk/desk-records.ts'

export interface DeskNeeds {
  /** With what the person has said to them. The next tick reads that, and until then they can say something else. */
  openAsks: Decided<DeskAsk>[]
  /** With the status that the person has given them, though the desk has not read that yet. */
  pendingDrafts: DeskDraft[]
  /** How many of them wait for the person. */
  waiting: { asks: number; drafts: number }
}

const isOpen = ({ status }: DeskAsk) => status === 'open'

const decided: Record<string, string> = { approve: 'approved', done: 'done', decline: 'declined' }

/**
 * Whether a tick has read what was decided before it. A held one reads nothing, and one that runs, was stopped or failed
 * may not have come so far. But it has, where the post that the person approved has failed.
 */
const hasRead = ({ outcome = '' }: VevevTickRecord, status: string | undefined) =>
  status === 'failed' ? outcome !== 'held' : !['', 'held', 'failed'].includes(outcome)

export function deskNeeds({ asks, prepared, ticks, manifest }: VevevDeskNews): DeskNeeds {
  const isPosted = Boolean(manifest?.post?.command)

  /** What the person has decided, until a tick has read it: what the desk still lists then waits for them again. */
  const newsOf = ({ said, status }: Decided<DeskAsk | DeskDraft>): DeskDecision | undefined => {
    const decidedAt = Date.parse(said?.ts ?? '')
    const later = ticks.filter(({ started_at = '' }) => Date.parse(started_at) > decidedAt)
    // Only the newest ticks are known. Who approves a failed post again does so after one of them.
    const isOld = status === 'failed' && later.length === ticks.length
    return isOld || later.some((tick) => hasRead(tick, status)) ? undefined : said
  }
  const withDecision = (draft: Decided<DeskDraft>): DeskDraft => {
    const { decision = '' } = newsOf(draft) ?? {}
    return Object.hasOwn(decided, decision) ? { ...draft, status: decided[decision] } : draft
  }
  const openAsks = asks.filter(isOpen).map((ask) => ({ ...ask, said: newsOf(ask) }))
  const pendingDrafts = prepared.filter(isPendingDraft).map(withDecision)
  return {
    openAsks,
    pendingDrafts,
    waiting: {
      asks: openAsks.filter(({ said }) => !said).length,
      drafts: pendingDrafts.filter((draft) => isPendingDraft(draft) && !(draft.status === 'approved' && isPosted))
        .length,
    },
  }
}
