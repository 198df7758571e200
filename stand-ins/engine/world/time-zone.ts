import { lstatSync } from 'node:fs'

let known: unknown

/** Has dates follow this computer to another time zone. What it answers is another thing from then on. */
export function followZone() {
  // To read the zone itself can take a while.
  const mark = process.env.TZ ?? lstatSync('/etc/localtime', { throwIfNoEntry: false })?.ctimeMs
  // Node keeps the zone in which it began until this variable is touched.
  if (mark !== known && process.env.TZ === undefined) delete process.env.TZ
  known = mark
  return mark
}
