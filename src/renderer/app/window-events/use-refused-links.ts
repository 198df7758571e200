import { useIntl } from 'react-intl'
import { toastWarning } from '../../foundation/toast/toast.ts'
import { usePush } from '../../foundation/window/use-push.ts'
import { linkRefusedMessages as messages } from './messages.ts'

/** Whoever presses a link in the window is looking at it. */
const PRESSED_MS = 5000

/** Says why a link opened nothing. A link that is clicked again and again is told of once. */
export function useRefusedLinks(): void {
  const { formatMessage } = useIntl()
  usePush('link-refused', (reason) =>
    toastWarning(formatMessage(messages.title), formatMessage(messages[reason]), {
      id: `link-${reason}`,
      ...(reason === 'placeholder' && { duration: PRESSED_MS }),
    }),
  )
}
