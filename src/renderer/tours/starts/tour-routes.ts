import type { TourMarks } from '../../../shared/settings.ts'
import { type TourId, tourCatalog } from '../../../shared/tour-catalog.ts'
import { areToursDisabled, tourMarkOf } from '../marks/tour-marks.ts'
import { tourNudgeHomes, tourRouteDefaults, tourRoutes } from '../openings.ts'

/* What the address of a window has to do with tours. */

/** The path of a screen, and the query behind it without its question mark. */
export interface Place {
  path: string
  query: string
}

export const placeOf = (route: string): Place => {
  const [path = '', ...query] = route.split('?')
  return { path, query: query.join('?') }
}

const pairsOf = (query: string) => [...new URLSearchParams(query)]

/** Whether the screen at a place is the route's, or lies below it. An option that is missing has its default. */
export function matchTourRoute(place: Place, route: string): boolean {
  const { path, query } = placeOf(route)
  if (place.path !== path && !place.path.startsWith(path.endsWith('/') ? path : `${path}/`)) return false
  const given = new URLSearchParams(place.query)
  const defaults = tourRouteDefaults[path] ?? {}
  return pairsOf(query).every(([key, value]) => (given.get(key) ?? defaults[key]) === value)
}

/** Whether the address names this very route. */
export function matchesRouteExactly(place: Place, route: string): boolean {
  const { path, query } = placeOf(route)
  const given = new URLSearchParams(place.query)
  return place.path === path && pairsOf(query).every(([key, value]) => given.get(key) === value)
}

export const isAtPathOf = (place: Place, route: string): boolean => place.path === placeOf(route).path

const routesAt = (place: Place): string[] =>
  Object.keys(tourRoutes)
    .filter((route) => matchTourRoute(place, route))
    .sort((a, b) => a.length - b.length)

/** The tours that belong to a place: that of the page first, then that of its part. */
export const toursForLocation = (place: Place): TourId[] => routesAt(place).map((route) => tourRoutes[route]!)

/** What counts as one place when it is remembered that no tour shall begin there. */
export const tourRouteKey = (place: Place): string => routesAt(place).at(-1) ?? place.path

export const tourRouteKeyOf = (route: string): string => tourRouteKey(placeOf(route))

export interface TourOffer {
  tour: TourId
  step?: string
}

/** The stopped tour that is offered again here, if it has not been yet. */
export function nextTourNudge(marks: TourMarks | undefined, place: Place): TourOffer | undefined {
  if (areToursDisabled(marks)) return
  const isDue = (tour: TourId) => {
    const [mark, home] = [tourMarkOf(marks, tour), tourNudgeHomes[tour]]
    return mark?.status === 'interrupted' && !mark.offered && home !== undefined && matchTourRoute(place, home)
  }
  const tour = tourCatalog.find(isDue)
  return tour && { tour, step: tourMarkOf(marks, tour)?.step }
}
