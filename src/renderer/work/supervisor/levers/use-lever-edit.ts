import { leverEditText, leverValueOfText, sameLeverValue } from '../../../../shared/supervisor/lever-values.ts'
import type { LeverValue, SupervisorLever } from '../../../../shared/supervisor/levers.ts'
import { createTypedStore } from '../../../foundation/navigation/unsaved-work.ts'
import { useStore } from '../../../stores/use-store.ts'

/** What a person has typed or chosen. */
export interface Edit {
  /** The value from which they began. What was typed while another was saved lies over whatever came of that. */
  base?: LeverValue
  held: string | readonly string[]
  /** What the editor held before. */
  over?: Edit['held']
}

/** Outside the tab, which a person may leave with half of it still to be saved. */
const edits = createTypedStore<Edit>({
  isUnsaved: ({ held, over }) => over === undefined || !sameLeverValue(held, over),
})

/** A lever was saved with what its editor held then. More may have been typed since. */
export function endLeverEdit(name: string, saved: Edit['held']) {
  const edit = edits.at(name)
  edits.put(name, edit && !sameLeverValue(edit.held, saved) ? { held: edit.held } : undefined)
}

/** What a lever's editor holds. It begins again when its own base has changed, and only then. */
export function useLeverEdit(lever: SupervisorLever, base: LeverValue) {
  const edit = useStore(edits, (all) => all.get(lever.name))
  const fresh = lever.control === 'multi' ? (Array.isArray(base) ? base : []) : leverEditText(lever, base)
  const isOverBase = edit && (edit.base === undefined || sameLeverValue(edit.base, base))
  const held = isOverBase ? edit.held : fresh
  const value = typeof held === 'string' ? leverValueOfText(lever, held) : held
  return {
    held,
    hold: (next: Edit['held']) => edits.put(lever.name, { base, over: fresh, held: next }),
    /** In the form in which it is sent. */
    value,
    isChanged: !sameLeverValue(value, Array.isArray(value) ? base : leverEditText(lever, base)),
  }
}
