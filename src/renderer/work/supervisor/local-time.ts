import type { IntlShape } from 'react-intl'

/** A date and time as the person writes them. One that nobody can read stays as it came. */
export function localDateTime({ formatDate }: IntlShape, time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : formatDate(date, { dateStyle: 'medium', timeStyle: 'short' })
}
