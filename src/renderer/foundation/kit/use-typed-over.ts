import { useState } from 'react'
import { useIntl } from 'react-intl'
import { isFormOvertaken } from '../../../shared/is-overtaken.ts'
import { typedOver } from '../../../shared/typed-over.ts'
import { settingMessages } from './messages.ts'

/**
 * What was typed since a form was opened, over what another window may have stored meanwhile. Fails once for each change
 * that it would undo: the save after that replaces it.
 */
export function useTypedOver() {
  const { formatMessage } = useIntl()
  const [told] = useState(() => new Set<string>())
  return <Form extends object>(stored: Form, opened: Form, typed: Form): Form => {
    const news = JSON.stringify(stored)
    if (isFormOvertaken(stored, opened, typed) && !told.has(news)) {
      told.add(news)
      throw new Error(formatMessage(settingMessages.changedElsewhere))
    }
    return typedOver(stored, opened, typed)
  }
}
