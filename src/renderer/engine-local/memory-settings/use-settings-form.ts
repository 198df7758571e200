import type { TunedMac } from '../engine/tuned-mac.ts'
import { type Edits, editsSince, hasUnsavedEdits, useMacEdits } from '../unsaved-edits.ts'

export type SettingsForm<Form extends object> = ReturnType<typeof useSettingsForm<Form>>

/** The fields of one panel: what the Mac has stored, under what the person has changed. */
export function useSettingsForm<Form extends object>({ mac, keepMac }: TunedMac, panel: string, stored: Form) {
  const [edits, changeEdits] = useMacEdits<Form>(mac, `memory ${panel}`, stored)
  return {
    values: { ...stored, ...edits } as Form,
    isDirty: hasUnsavedEdits(stored, edits),
    edit: (change: Edits<Form>) => {
      keepMac()
      changeEdits((earlier) => ({ ...earlier, ...change }))
    },
    /** The values of this drawing are stored now. */
    markSaved: () => changeEdits((now) => editsSince(edits, now)),
  }
}
