import { createStore } from '../../stores/create-store.ts'

/** Counts the times that the person may have freed memory on a Mac: a plan from before may say "short" wrongly. */
export const memoryChanges = createStore(0)

export const noteMemoryChange = () => memoryChanges.set(memoryChanges.get() + 1)
