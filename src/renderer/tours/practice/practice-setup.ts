import { errorText } from '../../../shared/error-text.ts'
import { setPracticeHighlights } from '../../foundation/tours/practice-highlights.ts'
import { refreshNodeStatus } from '../../serving/nodes/node-status.ts'
import { createStore } from '../../stores/create-store.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { beginTourPractice, cleanTourPractice, ensurePracticeNode } from './tour-practice.ts'

interface PracticeSetupState {
  state: 'idle' | 'making' | 'ready' | 'failed'
  /** Of the provider that was made up. */
  providerId?: string
  /** Why there is none, or why the last node could not be made. */
  error?: string
}

const setup = createStore<PracticeSetupState>({ state: 'idle' })

/** A tour that begins anew must not lose its data to the end of the one before. */
const alone = (task: () => Promise<void>) => inTurn('tour-practice-setup', task)

/** What the first tour makes up for practice, in this window. */
export const practiceSetup = {
  get: setup.get,
  subscribe: setup.subscribe,

  /** Makes the provider, unless that was tried already. */
  begin: () =>
    alone(async () => {
      if (setup.get().state !== 'idle') return
      setup.set({ state: 'making' })
      try {
        const providerId = await beginTourPractice()
        setPracticeHighlights({ providerIds: [providerId] })
        setup.set({ state: 'ready', providerId })
      } catch (error) {
        setup.set({ state: 'failed', error: errorText(error) })
      }
    }),

  makeNode: () =>
    alone(async () => {
      const { state, providerId } = setup.get()
      if (state !== 'ready' || !providerId) return
      setup.set({ state, providerId })
      const error = await ensurePracticeNode(providerId).then(() => undefined, errorText)
      if (error !== undefined) setup.set({ state, providerId, error })
      refreshNodeStatus()
    }),

  /** Whatever cannot be removed now is removed at the next start. */
  clean: () =>
    alone(async () => {
      await cleanTourPractice().catch(() => {})
      refreshNodeStatus()
      setPracticeHighlights({ providerIds: [], mlxModel: false })
      setup.set({ state: 'idle' })
    }),
}
