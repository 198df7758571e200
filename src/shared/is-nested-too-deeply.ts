/** Far more levels than anyone needs. Code that walks through a value may fail from about a thousand. */
const MAX_DEPTH = 200

/** Whether a value from an untrusted source is nested so deeply that walking through it could exceed the call stack. */
export const isNestedTooDeeply = (value: unknown, depth = 0): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (depth === MAX_DEPTH || Object.values(value).some((member) => isNestedTooDeeply(member, depth + 1)))
