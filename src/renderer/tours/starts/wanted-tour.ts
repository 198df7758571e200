import { createStore } from '../../stores/create-store.ts'

/** Set when the user picks the first-steps tour in the menu, because the window may not have loaded its tours yet. */
export const isTourWanted = createStore(false)
