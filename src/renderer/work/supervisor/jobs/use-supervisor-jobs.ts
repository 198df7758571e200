import { errorText } from '../../../../shared/error-text.ts'
import { keptIfSame } from '../../../../shared/kept-if-same.ts'
import { parseJobCard, readJobList, type SupervisorJobCard } from '../../../../shared/supervisor/job-card.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { SupervisorClient } from '../supervisor-client.ts'

const JOBS_RELOAD_MS = 5000

/** A card that says what it said before stays the same record, and is not drawn again. */
let known: readonly SupervisorJobCard[] = []

async function readCards(): Promise<readonly SupervisorJobCard[]> {
  const { jobs } = await SupervisorClient.jobs()
  const answers = await Promise.all(readJobList(jobs).map(({ jobId }) => SupervisorClient.job(jobId)))
  known = answers.map(({ job }) => {
    const card = parseJobCard(job)
    const before = known.find(({ jobId }) => jobId === card.jobId)
    return before ? keptIfSame(before, card) : card
  })
  return known
}

export function useSupervisorJobs() {
  const {
    data: cards,
    error,
    again: reload,
  } = useRead(['supervisor', 'jobs'], readCards, {
    every: JOBS_RELOAD_MS,
    what: 'the supervised jobs',
  })
  return { cards, error: error === undefined ? undefined : errorText(error), reload }
}
