import { useIntl } from 'react-intl'
import { taskBoxMessages as messages } from './messages.ts'

/** The checkbox of an item in a task list. */
export function TaskListCheckbox({ checked = false }: { checked?: boolean }) {
  const { formatMessage } = useIntl()
  return <input type="checkbox" disabled checked={checked} aria-label={formatMessage(messages.done)} />
}
