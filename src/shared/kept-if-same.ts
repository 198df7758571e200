/** The record that is known already, when the new one says the same: whoever compares by identity sees no change. */
export const keptIfSame = <T>(known: T, next: T): T => (JSON.stringify(known) === JSON.stringify(next) ? known : next)
