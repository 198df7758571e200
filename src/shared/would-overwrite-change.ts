const normalizeValue = (value: unknown) =>
  typeof value === 'string' ? value.replaceAll('\r\n', '\n').trim() : JSON.stringify(value)

/** Whether saving would overwrite a change that somebody else has made since the user opened the value. */
export const wouldOverwriteChange = <T>(stored: T, opened: T, typed: T): boolean =>
  [opened, typed].every((known) => normalizeValue(known) !== normalizeValue(stored))

/**
 * Like `wouldOverwriteChange`, for a form. Fields that only one of the two sides has changed don't count, because
 * `applyTypedChanges` preserves both sides' changes.
 */
export function wouldFormOverwriteChange<Form extends object>(stored: Form, opened: Form, typed: Form): boolean {
  const fields = Object.keys(typed) as (keyof Form)[]
  const changed = fields.filter((field) => normalizeValue(typed[field]) !== normalizeValue(opened[field]))
  return changed.some((field) => wouldOverwriteChange(stored[field], opened[field], typed[field]))
}
