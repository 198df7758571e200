import { createTimeFormat } from '../../../../../shared/time/times.ts'

const clockFormat = createTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit', second: '2-digit' })

/** Formats a time in the user's time zone, for example "09:05:31". Returns null if it can't be parsed. */
export function formatIsoClockTime(isoTime: string | undefined): string | null {
  const ms = Date.parse(isoTime ?? '')
  return Number.isNaN(ms) ? null : clockFormat(ms)
}
