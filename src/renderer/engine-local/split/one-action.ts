import { createStore } from '../../stores/create-store.ts'
import { type ActionError, failureText } from './split-texts.ts'

/** Which action runs, and how the last one failed. */
export function createOneAction<Key extends string>() {
  const state = createStore<{ busy: Key | null; error: (ActionError & { of: Key }) | null }>({
    busy: null,
    error: null,
  })

  /** Answers whether the work succeeded. It is busy until `afterwards` has ended too. */
  async function run(key: Key, failureLabel: string, work: () => Promise<unknown>, afterwards?: () => unknown) {
    state.set({ busy: key, error: null })
    try {
      await work()
      return true
    } catch (failure) {
      state.set({ busy: key, error: { of: key, label: failureLabel, text: failureText(failure) } })
      return false
    } finally {
      await afterwards?.()
      state.set({ ...state.get(), busy: null })
    }
  }

  return { state, run }
}
