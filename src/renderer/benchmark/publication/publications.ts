import type { PublishRequest } from '../../../shared/benchmark/publication.ts'
import type { BenchmarkResult } from '../../../shared/benchmark/result.ts'
import { errorText } from '../../../shared/error-text.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'
import { refreshBenchmarkSessions } from '../eras/benchmark-sessions.ts'
import { seriesPublicationNotes } from './publication-notes.ts'
import { forgetTypedEntries } from './typed-entries.ts'

export type Publication =
  | { state: 'idle' }
  | { state: 'publishing' }
  | { state: 'accepted'; title: string; score: number; url: string | null; notes: string[] }
  | { state: 'error'; message: string; couplingRefused: boolean }

const IDLE: Publication = { state: 'idle' }

/**
 * Publications by run key. Kept outside the page, so that a publication in progress is still shown when the user comes
 * back.
 */
const publications = createStore<ReadonlyMap<string, Publication>>(new Map())

const setPublication = (runKey: string, publication: Publication) =>
  publications.set(new Map(publications.get()).set(runKey, publication))

export const usePublication = (runKey: string): Publication => useStore(publications, (all) => all.get(runKey) ?? IDLE)

export function forgetPublication(runKey: string) {
  if (publications.get().get(runKey)?.state !== 'publishing') setPublication(runKey, IDLE)
}

async function sendPublication(
  request: PublishRequest,
  { score }: Pick<BenchmarkResult, 'score'>,
): Promise<Publication> {
  try {
    const answer = await window.desktopBridge.benchmarkPublish(request)
    if (answer.ok || answer.partial) void refreshBenchmarkSessions()
    if (answer.ok) {
      const { title } = request
      return { state: 'accepted', title, score, url: answer.url ?? null, notes: seriesPublicationNotes(answer) }
    }
    // The build may have become part of a series, whose two builds are published together. Read the runs again to find
    // out.
    if (answer.couplingRefused) void refreshBenchmarkSessions()
    const message = answer.error || answer.message || 'the publish handler returned no response'
    return { state: 'error', message, couplingRefused: answer.couplingRefused === true }
  } catch (error) {
    return { state: 'error', message: errorText(error), couplingRefused: false }
  }
}

export async function publishBuild(request: PublishRequest & { runKey: string }, result: BenchmarkResult) {
  setPublication(request.runKey, { state: 'publishing' })
  const publication = await sendPublication(request, result)
  if (publication.state === 'accepted') forgetTypedEntries(request.runKey)
  setPublication(request.runKey, publication)
}
