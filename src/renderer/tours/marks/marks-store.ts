import type { TourMarks } from '../../../shared/settings.ts'
import { settingRefusal } from '../../../shared/settings-rules.ts'
import { fireAppEvent } from '../../engine/app-event.ts'
import { storeDesktopSetting } from '../../engine/configuration/desktop-settings.ts'
import { inTurn } from '../../stores/in-turn.ts'

/** The settings could not be read, so nobody knows what the person has seen. */
export const UNREADABLE = 'unreadable'

export type ReadMarks = TourMarks | undefined | typeof UNREADABLE

/** What was seen, or nothing when no tour was. The older setting knew of the first steps only. */
export async function readTourMarks(): Promise<ReadMarks> {
  const { getSetting } = window.desktopBridge
  try {
    const marks = await getSetting('veskTours')
    if (marks && !settingRefusal('veskTours', marks)) return marks
    const before = await getSetting('veskTour')
    if (!before || settingRefusal('veskTour', before)) return
    return { version: 2, tours: { nux: { status: before.status === 'done' ? 'done' : 'skipped' } } }
  } catch {
    return UNREADABLE
  }
}

/**
 * Changes the record as it is stored at this moment, since other windows write to it too. Nothing is stored when
 * `change` answers nothing, or when the record cannot be read.
 */
export const changeTourMarks = (change: (stored: TourMarks | undefined) => TourMarks | undefined): Promise<void> =>
  inTurn('tour marks', async () => {
    const stored = await readTourMarks()
    const next = stored === UNREADABLE ? undefined : change(stored)
    if (!next) return
    await storeDesktopSetting('veskTours', next)
    fireAppEvent('vesk-tours-changed', next)
  })
