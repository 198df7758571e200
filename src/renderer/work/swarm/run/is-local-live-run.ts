import type { SwarmRunView } from '../run-view.ts'

/** Whether a chat shows its run beside the conversation. One that stopped without an end stays there. */
export const isLocalLiveRun = ({
  isLocal,
  run,
}: {
  isLocal: boolean
  run: Pick<SwarmRunView, 'present' | 'inProgress' | 'finished'>
}) => isLocal && run.present && run.inProgress && !run.finished
