import { useCallback, useEffect, useRef, useState } from 'react'
import type { TourMarks } from '../../../shared/settings.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { useWindowFocus } from '../../foundation/kit/use-window-focus.ts'
import { createAnswerOrder } from '../../stores/answer-order.ts'
import { changeTourMarks, readTourMarks, UNREADABLE } from '../marks/marks-store.ts'

/** What the person has seen, also as a running tour or another window changes it. */
export function useTourMarks() {
  const [shown, setShown] = useState<{ marks: TourMarks | undefined }>()
  const order = useRef(createAnswerOrder()).current

  const read = useCallback(async () => {
    const isNews = order.ask()
    const stored = await readTourMarks()
    if (isNews()) setShown({ marks: stored === UNREADABLE ? undefined : stored })
  }, [order])
  useEffect(() => {
    void read()
    return onAppEvent('vesk-tours-changed', read)
  }, [read])
  useWindowFocus(read)

  /** Shows the change at once. Rejects when it could not be stored, and shows what is. */
  async function change(how: (stored: TourMarks | undefined) => TourMarks) {
    order.overtake()
    setShown((now) => ({ marks: how(now?.marks) }))
    try {
      await changeTourMarks(how)
    } finally {
      void read()
    }
  }
  return { isRead: shown !== undefined, marks: shown?.marks, change }
}
