import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import { keptIfSame } from '../../../../shared/kept-if-same.ts'
import { parseJobCard, readJobList, type SupervisorJobCard } from '../../../../shared/supervisor/job-card.ts'
import { createAnswerOrder } from '../../../stores/answer-order.ts'
import { startVisibilityInterval } from '../../../stores/visibility-interval.ts'
import { SupervisorClient } from '../supervisor-client.ts'

const JOBS_RELOAD_MS = 5000

interface Loaded {
  /** Absent until the first good load. */
  cards?: SupervisorJobCard[]
  /** Why the last load failed. */
  error?: string
}

async function readCards(): Promise<SupervisorJobCard[]> {
  const { jobs } = await SupervisorClient.jobs()
  const answers = await Promise.all(readJobList(jobs).map(({ jobId }) => SupervisorClient.job(jobId)))
  return answers.map(({ job }) => parseJobCard(job))
}

/** A card that says what it said before stays the same record, and is not drawn again. */
const withKnown = (cards: SupervisorJobCard[], known: readonly SupervisorJobCard[] = []) =>
  cards.map((card) => {
    const before = known.find(({ jobId }) => jobId === card.jobId)
    return before ? keptIfSame(before, card) : card
  })

export function useSupervisorJobs(): Loaded & { reload: () => Promise<void> } {
  const [loaded, setLoaded] = useState<Loaded>({})
  const [order] = useState(createAnswerOrder)
  const underWay = useRef(0)

  const reload = useCallback(async () => {
    const isNews = order.ask()
    underWay.current++
    try {
      const cards = await readCards()
      if (isNews()) setLoaded((known) => ({ cards: withKnown(cards, known.cards) }))
    } catch (error) {
      if (isNews()) setLoaded(({ cards }) => ({ cards, error: errorText(error) }))
    }
    underWay.current--
  }, [order])

  useEffect(
    () =>
      startVisibilityInterval(JOBS_RELOAD_MS, (isHidden) => {
        if (!isHidden && underWay.current === 0) void reload()
      }),
    [reload],
  )
  return { ...loaded, reload }
}
