import { createStore } from '../../stores/create-store.ts'

/**
 * Set when the user picks the first-steps tour in the menu. The window may not have loaded its tours yet, so it starts
 * the tour once it has.
 */
export const isTourWanted = createStore(false)
