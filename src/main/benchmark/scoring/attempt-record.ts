import { writeInside } from '../../files/guarded-write.ts'
import { updateSessionByLaunchKey } from '../ledger/session-index.ts'
import type { PreparedScoring } from './prepare-scoring.ts'

type AttemptStatus = 'scoring' | 'finished' | 'failed' | 'cancelled'

/** How the attempt stands, in its own folder. */
export function noteStatus({ folder, row, startedAt }: PreparedScoring, status: AttemptStatus, error?: string) {
  const finishedAt = status === 'scoring' ? undefined : new Date().toISOString()
  const record = { runId: row.runId, startedAt, finishedAt, status, error }
  writeInside(folder, ['process.json'], JSON.stringify(record, null, 2))
}

/** The build is what it was before the attempt, but for the reason. */
export function noteFailure(attempt: PreparedScoring, status: 'failed' | 'cancelled', message: string) {
  noteStatus(attempt, status, message)
  updateSessionByLaunchKey(attempt.launchKey, {
    ...(attempt.row.outcome === 'finished'
      ? { outcome: 'finished' }
      : { outcome: 'did_not_finish', endedAt: new Date().toISOString() }),
    scoringError: message,
  })
}
