import { useEffect } from 'react'
import type { TourId } from '../../../shared/tour-catalog.ts'
import { fireAppEvent } from '../../engine/app-event.ts'

/** Tells the guided tours that a region with a tour of its own is shown, for as long as it is. */
export function useTourSurface(tour: TourId, isActive = true) {
  useEffect(() => {
    if (!isActive) return
    fireAppEvent('vesk-tour-surface', { tour, mounted: true })
    return () => fireAppEvent('vesk-tour-surface', { tour, mounted: false })
  }, [tour, isActive])
}

/** The same as an element, which shows nothing. */
export function TourSurface({ tour, active = true }: { tour: TourId; active?: boolean }) {
  useTourSurface(tour, active)
  return null
}
