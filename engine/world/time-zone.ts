import { lstatSync } from 'node:fs'

let lastMark: unknown

/** Makes dates use this computer's current time zone. Returns a value that changes whenever the time zone does. */
export function updateTimeZone() {
  // Look at when the system's setting last changed, because reading the time zone itself can be slow.
  const mark = process.env.TZ ?? lstatSync('/etc/localtime', { throwIfNoEntry: false })?.ctimeMs
  // Node.js keeps using the time zone it started with until the variable TZ is changed. Deleting it counts as a change.
  if (mark !== lastMark && process.env.TZ === undefined) delete process.env.TZ
  lastMark = mark
  return mark
}
