import { useIntl } from 'react-intl'
import { toastWarning } from '../../foundation/toast/toast.ts'
import { usePush } from '../../foundation/window/use-push.ts'
import { linkRefusedMessages as messages } from './messages.ts'

/** Says why a link from outside opened nothing. A link that is clicked again and again is told of once. */
export function useRefusedLinks(): void {
  const { formatMessage } = useIntl()
  usePush('link-refused', (reason) =>
    toastWarning(formatMessage(messages.title), formatMessage(messages[reason]), { id: `link-${reason}` }),
  )
}
