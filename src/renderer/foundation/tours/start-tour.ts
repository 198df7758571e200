import type { TourId } from '../../../shared/tour-catalog.ts'
import { fireAppEvent } from '../../engine-client/app-event.ts'

/**
 * Starts a tour that the user or another tour has requested. The tour starts from the beginning, or from the step
 * `resumeStep`.
 */
export function startTour(tour: TourId = 'nux', resumeStep?: string, isHandover = false) {
  fireAppEvent('vesk-tour-start', { tour, resumeStep, ...(isHandover && { handover: true }) })
}

export const startFirstStepsTour = () => startTour('nux')
