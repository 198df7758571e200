import { createTypedStore } from '../../../foundation/navigation/unsaved-work.ts'
import { createStore } from '../../../stores/create-store.ts'
import type { ScopeChoice } from './build-rule-scope.ts'
import { readRules } from './read-rules.ts'

/** What is chosen and typed in a rule's save card. */
export interface SaveDraft {
  choice: ScopeChoice
  end: string
  condition: string
  askAgain: string
  /** Which of several close rules stays. Empty until the person says so. */
  overlapAnswer: string
}

interface OpenCard {
  ruleId: string
  /** The person has been led to it. */
  isFound: boolean
}

const isStill = (wanted: string) => async (rule: string) =>
  (await readRules()).some(({ ruleId, state }) => ruleId === rule && state === wanted)

/* All outside the page, which a person may leave in the middle of it. */

/** By rule. One that was begun waits while another is looked at. */
export const saveDrafts = createTypedStore<SaveDraft>({ isThere: isStill('proposed') })

/** By rule: why it is to hold no longer. */
export const revocations = createTypedStore<string>({ isThere: isStill('active') })

/** There is one at the most. */
export const openCard = createStore<OpenCard | null>(null)

export const openSaveCard = (ruleId: string) => openCard.set({ ruleId, isFound: false })

/** For a rule that has just come: whoever fills another card goes on with that. */
export function offerSaveCard(ruleId: string) {
  const open = openCard.get()
  if (!open || !saveDrafts.at(open.ruleId)) openSaveCard(ruleId)
}

/** It was saved, or will not be. */
export function endSaveCard(ruleId: string) {
  saveDrafts.put(ruleId, undefined)
  if (openCard.get()?.ruleId === ruleId) openCard.set(null)
}
