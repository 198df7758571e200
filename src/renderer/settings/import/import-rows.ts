import { errorText } from '../../../shared/error-text.ts'

export interface RowState {
  /** "kept": the person did not want it in the place of what is there. */
  status: 'importing' | 'done' | 'skipped' | 'kept' | 'error'
  /** Why it failed, or what else its mark has to tell. */
  reason?: string
}

export type MarkRow = (key: string, state: RowState) => void

/** Asks whether what has these names may be replaced. */
export type AskToReplace = (names: string[]) => Promise<boolean>

export const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`

/** ", 2 updated, 1 failed": the counts that are not zero. */
export const furtherCounts = (counts: Record<string, number>) =>
  Object.entries(counts)
    .map(([word, count]) => (count > 0 ? `, ${count} ${word}` : ''))
    .join('')

/** Imports one item after another and marks their rows. One that fails does not stop the others. */
export async function importRows<T>(
  items: readonly T[],
  keyOf: (item: T) => string,
  mark: MarkRow,
  importOne: (item: T) => Promise<RowState | undefined>,
) {
  const counts = { importing: 0, done: 0, skipped: 0, kept: 0, error: 0 }
  for (const item of items) {
    mark(keyOf(item), { status: 'importing' })
    const failed = (error: unknown): RowState => ({ status: 'error', reason: errorText(error) })
    const state = (await importOne(item).catch(failed)) ?? { status: 'done' }
    counts[state.status] += 1
    mark(keyOf(item), state)
  }
  return { done: counts.done, skipped: counts.skipped, failed: counts.error }
}

/** What an import says at its end. */
export interface ImportSummary {
  text: string
  hasFailed: boolean
}
