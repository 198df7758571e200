/**
 * A form holds only the fields that the person changed, and shows them over what is stored. So whatever else is saved
 * meanwhile shows through, and takes away nothing that was typed.
 */
export type Edits<Form> = Partial<Form>

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : value)

export const hasUnsavedEdits = <Form extends object>(stored: Form, edits: Edits<Form>) =>
  Object.entries(edits).some(([field, value]) => trimmed(value) !== trimmed(stored[field as keyof Form]))

/** What is left of the edits once `saved` is stored: those that were made while it was on its way. */
export const editsSince = <Form extends object>(saved: Edits<Form>, edits: Edits<Form>) =>
  Object.fromEntries(
    Object.entries(edits).filter(([field, value]) => value !== saved[field as keyof Form]),
  ) as Edits<Form>
