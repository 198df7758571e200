import type { RemoteJob } from '../../../../shared/protocol/link.ts'
import { createTrackedAction } from '../../../foundation/tracked-actions/tracked-action.ts'
import { useTrackedAction } from '../../../foundation/tracked-actions/use-tracked-action.ts'
import { cancelRemoteJob } from '../../../serving/link/link-client.ts'
import { jobRefusalReason } from '../../../serving/link/link-errors.ts'

const cancels = createTrackedAction<RemoteJob>()

/** Cancels one job, from its Mac's list or from its own dialog. */
export function useCancelJob(holder: string, jobId: string) {
  const { start, isRunning, error } = useTrackedAction(cancels, `${holder}\n${jobId}`)
  return {
    isCancelling: isRunning,
    cancelError: error === undefined ? undefined : jobRefusalReason(error),
    /** `failureTitle` is the title of the notice that reports a failure if no open screen shows it. */
    cancel: (failureTitle: string) =>
      start({ work: () => cancelRemoteJob(holder, jobId), failureTitle, reason: jobRefusalReason }),
  }
}
