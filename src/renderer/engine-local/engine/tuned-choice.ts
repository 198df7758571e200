import { createMacChoice } from '../../serving/macs/mac-choice.ts'
import { createStore } from '../../stores/create-store.ts'
import type { ModelSelection } from '../sampling/model-selection.ts'
import { hasEditsOf } from '../unsaved-edits.ts'

/** The Mac whose sampling and memory the person has picked, or begun to edit. */
export const tunedMac = createMacChoice()

/** The same of the model whose profile is edited. */
export const tunedModel = createStore<ModelSelection | null>(null)

/** A choice goes with the view, unless something is typed for that Mac. */
export function forgetIdleChoice() {
  if (hasEditsOf(tunedMac.get()?.key)) return
  tunedMac.set(null)
  tunedModel.set(null)
}
