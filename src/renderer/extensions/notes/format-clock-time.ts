import { clockTime } from '../../chat/conversation/user-origin.ts'

/** Empty for a time that is missing or cannot be read. */
export function formatClockTime(time: string | null | undefined): string {
  const moment = Date.parse(time ?? '')
  return Number.isNaN(moment) ? '' : clockTime(moment / 1000)
}
