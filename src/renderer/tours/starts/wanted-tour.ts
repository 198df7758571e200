import { createStore } from '../../stores/create-store.ts'

/** The menu asks for the first tour, maybe of a window that has not loaded its tours yet. */
export const isTourWanted = createStore(false)
