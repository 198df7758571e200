const plain = (value: unknown) =>
  typeof value === 'string' ? value.replaceAll('\r\n', '\n').trim() : JSON.stringify(value)

/** Whether saving would undo what somebody else has written since the person opened a text or another value. */
export const isOvertaken = <T>(stored: T, opened: T, typed: T): boolean =>
  [opened, typed].every((known) => plain(known) !== plain(stored))

/** The same of a form. What only one of both has changed is no loss: `typedOver` keeps it. */
export function isFormOvertaken<Form extends object>(stored: Form, opened: Form, typed: Form): boolean {
  const fields = Object.keys(typed) as (keyof Form)[]
  const changed = fields.filter((field) => plain(typed[field]) !== plain(opened[field]))
  return changed.some((field) => isOvertaken(stored[field], opened[field], typed[field]))
}
