/** Applies what the user has typed since opening a form to the values that are stored now. */
export function applyTypedChanges<Form extends object>(newest: Form, opened: Form, typed: Form): Form {
  const fields = Object.keys(typed) as (keyof Form)[]
  const changed = fields.filter((field) => JSON.stringify(typed[field]) !== JSON.stringify(opened[field]))
  return { ...newest, ...Object.fromEntries(changed.map((field) => [field, typed[field]])) }
}
