import { useEffect } from 'react'
import { createStore } from '../../stores/create-store.ts'

const EDGE = 16
/** As wide as notices are, with the room beside them. */
const REACH = 390

/** Where the notices begin, in pixels from the top of the window. */
export const noticesTop = createStore(EDGE)

/** The buttons at the head of a page are often pressed again, so notices begin below them. In a dialog there are none. */
export function keepHeadFree(): void {
  const isCovered = document.querySelector('[role=dialog]') !== null
  const bottoms = Array.from(document.querySelectorAll('[data-page-actions]'), (actions) => {
    const { right, bottom } = actions.getBoundingClientRect()
    return actions.checkVisibility() && right > window.innerWidth - REACH ? bottom : 0
  })
  const head = isCovered ? 0 : Math.max(0, ...bottoms)
  noticesTop.set(head > 0 && head < window.innerHeight / 4 ? Math.round(head) + EDGE : EDGE)
}

const placeAgain = () => {
  if (document.querySelector('[data-sonner-toast]')) keepHeadFree()
}

/** For what decides where notices begin: those that are still there move when it comes or goes. */
export const useNoticesPlacedAnew = (): void =>
  useEffect(() => {
    placeAgain()
    return placeAgain
  }, [])
