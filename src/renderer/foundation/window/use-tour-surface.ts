import { useEffect } from 'react'
import { fireAppEvent } from '../../engine/app-event.ts'

/** Tells the guided tours that a region with a tour of its own is shown, for as long as it is. */
export function useTourSurface(tour: string, isActive = true) {
  useEffect(() => {
    if (!isActive) return
    fireAppEvent('vesk-tour-surface', { tour, mounted: true })
    return () => fireAppEvent('vesk-tour-surface', { tour, mounted: false })
  }, [tour, isActive])
}
