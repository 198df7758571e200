/** Returns the known value if the new one has the same contents, so that comparing by identity shows no change. */
export const reuseIfEqual = <T>(known: T, next: T): T => (JSON.stringify(known) === JSON.stringify(next) ? known : next)
