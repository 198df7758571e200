import type { TourMarks } from '../../../shared/settings.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { changeTourMarks, readTourMarks, UNREADABLE } from '../marks/marks-store.ts'

async function readMarks(): Promise<TourMarks | null> {
  const stored = await readTourMarks()
  return stored === undefined || stored === UNREADABLE ? null : stored
}

/** What the person has seen, also as a running tour or another window changes it. */
export function useTourMarks() {
  const { data, isRead, take, again } = useRead(['setting', 'veskTours'], readMarks, { onFocus: true })

  /** Shows the change at once. Rejects when it could not be stored, and shows what is. */
  async function change(how: (stored: TourMarks | undefined) => TourMarks) {
    take((known) => how(known ?? undefined))
    try {
      await changeTourMarks(how)
    } finally {
      void again()
    }
  }
  return { isRead, marks: data ?? undefined, change }
}
