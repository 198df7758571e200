import type { TourId } from '../../../shared/tour-catalog.ts'
import { type ReadMarks, UNREADABLE } from '../marks/marks-store.ts'
import { areToursDisabled, tourMarkOf } from '../marks/tour-marks.ts'
import { type Place, tourRouteKey, toursForLocation } from './tour-routes.ts'

/** Whether a tour opens by itself. A tour that was only paused goes on at its step. */
type TourStartDecision = { kind: 'never' | 'wait' | 'start' } | { kind: 'resume'; step?: string }

/** `isBusy`: a turn runs, something waits for the person, or nobody knows yet. */
export function decideTourStart(tour: TourId, marks: ReadMarks, isBusy: () => boolean): TourStartDecision {
  if (marks === UNREADABLE || areToursDisabled(marks)) return { kind: 'never' }
  const mark = tourMarkOf(marks, tour)
  if (mark && mark.status !== 'paused') return { kind: 'never' }
  if (isBusy()) return { kind: 'wait' }
  // There, the offer to go on with the other tour comes first.
  const isAnyInterrupted = Object.values(marks?.tours ?? {}).some(({ status }) => status === 'interrupted')
  if (tour === 'settings' && marks && marks.version >= 2 && isAnyInterrupted) return { kind: 'wait' }
  return mark ? { kind: 'resume', step: mark.step } : { kind: 'start' }
}

export interface Surroundings {
  place: Place
  isBusy: () => boolean
  /** The regions with a tour of their own that came into the page, the oldest first. */
  surfaces: readonly TourId[]
  detectBuildSurface: () => boolean
  /** No tour of a page begins at the place with this key. */
  quietRoute?: string
}

export interface TourCandidate {
  tour: TourId
  isSurface: boolean
  decision: TourStartDecision
}

/** The tour whose turn it is. One that has to wait keeps those behind it waiting too. */
export function nextTourToStart(marks: ReadMarks, around: Surroundings): TourCandidate | undefined {
  const { place, isBusy, surfaces, detectBuildSurface, quietRoute } = around
  const ofPage = place.path === '/pair' ? (detectBuildSurface() ? (['build'] as const) : []) : toursForLocation(place)
  const candidates = [
    { tour: 'nux' as const, isSurface: false },
    ...(tourRouteKey(place) === quietRoute ? [] : ofPage).map((tour) => ({ tour, isSurface: false })),
    ...surfaces.toReversed().map((tour) => ({ tour, isSurface: true })),
  ]
  for (const candidate of candidates) {
    const decision = decideTourStart(candidate.tour, marks, isBusy)
    if (decision.kind !== 'never') return { ...candidate, decision }
  }
}
