import {
  type DeskAsk,
  type DeskDecision,
  type DeskDraft,
  isPendingDraft,
  type VevevDeskDetails,
  type VevevTickRecord,
  type WithDecision,
} from '../../../../shared/agent-desk/desk-records.ts'

export interface DeskNeeds {
  /** The open questions, with the user's decisions. The user can change a decision until the next tick has read it. */
  openAsks: WithDecision<DeskAsk>[]
  /** The pending drafts, with the status that the user has given them, even if the desk hasn't read it yet. */
  pendingDrafts: DeskDraft[]
  /** How many of the questions and drafts are still waiting for the user. */
  waiting: { asks: number; drafts: number }
}

const isAskOpen = ({ status }: DeskAsk) => status === 'open'

const STATUS_BY_DECISION: Record<string, string> = { approve: 'approved', done: 'done', decline: 'declined' }

/**
 * Whether a tick has read the user's earlier decisions. A tick on hold reads none, and a tick that is still running,
 * was stopped or failed may not have got that far. The exception is a draft that couldn't be posted: some tick tried to
 * post it, and so must have read its approval.
 */
const hasTickReadDecisions = ({ outcome = '' }: VevevTickRecord, status: string | undefined) =>
  status === 'failed' ? outcome !== 'held' : !['', 'held', 'failed'].includes(outcome)

export function collectDeskNeeds({ asks, prepared, ticks, manifest }: VevevDeskDetails): DeskNeeds {
  const isPosted = Boolean(manifest?.post?.command)

  /**
   * Returns the user's decision about an item, or undefined once a tick has read it. If the desk still lists the item
   * after that, it's waiting for the user again.
   */
  const newsOf = ({ said, status }: WithDecision<DeskAsk | DeskDraft>): DeskDecision | undefined => {
    const decidedAt = Date.parse(said?.ts ?? '')
    const later = ticks.filter(({ started_at = '' }) => Date.parse(started_at) > decidedAt)
    // We only know the newest ticks. If a draft couldn't be posted and the decision is older than all of these ticks,
    // it's the approval from before the failure, not a new one.
    const isOld = status === 'failed' && later.length === ticks.length
    return isOld || later.some((tick) => hasTickReadDecisions(tick, status)) ? undefined : said
  }
  const withDecision = (draft: WithDecision<DeskDraft>): DeskDraft => {
    const { decision = '' } = newsOf(draft) ?? {}
    return Object.hasOwn(STATUS_BY_DECISION, decision) ? { ...draft, status: STATUS_BY_DECISION[decision] } : draft
  }
  const openAsks = asks.filter(isAskOpen).map((ask) => ({ ...ask, said: newsOf(ask) }))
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
