import { useIntl } from 'react-intl'

/** Writes an ISO time in the language of the pages. What is no time stays as it is. */
export function useDateTimeFormatter(): (text: string) => string {
  const { formatDate } = useIntl()
  return (text) => {
    const time = Date.parse(text)
    return Number.isNaN(time) ? text : formatDate(time, { dateStyle: 'medium', timeStyle: 'short' })
  }
}
