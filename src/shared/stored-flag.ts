const says = (flag: boolean) => (stored: unknown) =>
  stored === flag || (typeof stored === 'string' && stored.trim().toLowerCase() === String(flag))

/** A setting that people may have written by hand: the flag itself, or its word in any case. */
export const saysTrue = says(true)
export const saysFalse = says(false)

/** The engine proposes memories until it is told otherwise, and anything but true tells it so. */
export const isMemoryProposalsOn = (stored: unknown) => (stored ?? true) === true || stored === 'true'
