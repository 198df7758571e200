import { useEffect } from 'react'
import type { TourId } from '../../../shared/tour-catalog.ts'
import { fireAppEvent } from '../../engine/app-event.ts'

const shown = new Set<TourId>()

/** The regions with a tour of their own that are shown now, the oldest first. Some are there before the tours are. */
export const shownTourSurfaces = (): TourId[] => [...shown]

function tell(tour: TourId, isShown: boolean) {
  if (isShown) shown.add(tour)
  else shown.delete(tour)
  fireAppEvent('vesk-tour-surface', { tour, mounted: isShown })
}

/** Tells the guided tours that a region with a tour of its own is shown, for as long as it is. */
export function useTourSurface(tour: TourId, isActive = true) {
  useEffect(() => {
    if (!isActive) return
    tell(tour, true)
    return () => tell(tour, false)
  }, [tour, isActive])
}

/** The same as an element, which shows nothing. */
export function TourSurface({ tour, active = true }: { tour: TourId; active?: boolean }) {
  useTourSurface(tour, active)
  return null
}
