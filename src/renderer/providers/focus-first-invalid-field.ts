/** Focuses the first invalid field, after the next render has marked it. */
export const focusFirstInvalidField = (form: Element) =>
  requestAnimationFrame(() => form.querySelector<HTMLElement>('[aria-invalid=true]')?.focus())
