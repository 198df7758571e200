import { createStore } from '../../../stores/create-store.ts'
import type { ScopeChoice } from './build-rule-scope.ts'

/** What is chosen and typed in the open save card, of which there is one at the most. */
interface SaveDraft {
  ruleId: string
  choice: ScopeChoice
  end: string
  condition: string
  askAgain: string
  /** Which of several close rules stays. Empty until the person says so. */
  overlapAnswer: string
  /** The person has been led to it. */
  isFound: boolean
}

/** Outside the page, which a person may leave in the middle of it. */
export const saveDraft = createStore<SaveDraft | null>(null)

const fresh = { choice: 'permanent', end: '', condition: '', askAgain: '', overlapAnswer: '', isFound: false } as const

export const openSaveCard = (ruleId: string) => saveDraft.set({ ruleId, ...fresh })
export const closeSaveCard = () => saveDraft.set(null)

export function changeSaveDraft(changed: Partial<Omit<SaveDraft, 'ruleId'>>) {
  const draft = saveDraft.get()
  if (draft) saveDraft.set({ ...draft, ...changed })
}
