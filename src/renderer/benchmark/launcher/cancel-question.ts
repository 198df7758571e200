import { useIntl } from 'react-intl'
import { CANCEL_QUESTION } from '../../../shared/benchmark/cancel-question.ts'
import { forgeSeriesMessages } from '../series/messages.ts'

/** What is asked before a benchmark is stopped. */
export function useCancelQuestion(isSeries: boolean) {
  const { formatMessage } = useIntl()
  const { title, message, confirm, keep } = CANCEL_QUESTION
  return {
    title: isSeries ? formatMessage(forgeSeriesMessages.cancelTitle) : title,
    message: isSeries ? formatMessage(forgeSeriesMessages.cancelDetail) : message,
    confirmLabel: confirm,
    cancelLabel: keep,
  }
}
