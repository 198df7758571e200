import { useState } from 'react'
import { type Edits, editsSince, hasUnsavedEdits } from '../unsaved-edits.ts'

export type SettingsForm<Form extends object> = ReturnType<typeof useSettingsForm<Form>>

/** The fields of one panel: what is stored, under what the person has changed. */
export function useSettingsForm<Form extends object>(stored: Form) {
  const [edits, setEdits] = useState<Edits<Form>>({})
  return {
    values: { ...stored, ...edits } as Form,
    isDirty: hasUnsavedEdits(stored, edits),
    edit: (change: Edits<Form>) => setEdits((earlier) => ({ ...earlier, ...change })),
    /** The values of this drawing are stored now. */
    markSaved: () => setEdits((now) => editsSince(edits, now)),
  }
}
