import { useStore } from '../../../../stores/use-store.ts'
import type { SwarmRunView } from '../../run-view.ts'
import { type SentNote, sentNotes } from '../unsent.ts'

const none: readonly SentNote[] = []

/** A run by its folder. */
export const noteKey = (workingDir: string, runId: string | null) => `${workingDir} ${runId}`

/** The notes that were sent into a run from here, and that it has not come to yet. */
export function useWaitingNotes(
  workingDir: string,
  { runId, notesSettledAt }: Pick<SwarmRunView, 'runId' | 'notesSettledAt'>,
): readonly SentNote[] {
  const sent = useStore(sentNotes, (all) => all.get(noteKey(workingDir, runId))) ?? none
  return notesSettledAt === null ? sent : sent.filter(({ at }) => at > notesSettledAt)
}
