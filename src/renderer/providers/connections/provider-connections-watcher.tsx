import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { useEdition } from '../../engine/edition/use-edition.ts'
import { listProvidersWithStatus } from '../../engine/providers/provider-calls.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { providerConnectionsMessages as messages } from './messages.ts'

/** Says once, when a window opens, which providers cannot be reached. */
export function ProviderConnectionsWatcher() {
  const { formatMessage } = useIntl()
  const { isLocal } = useEdition()

  useEffect(() => {
    if (!isLocal) return
    let isCurrent = true
    const tell = (message: string) => {
      if (isCurrent && message) toastError(formatMessage(messages.attention), message)
    }
    listProvidersWithStatus().then(
      (providers) =>
        tell(
          providers
            .filter((provider) => provider.connection_error)
            .map(({ metadata, connection_error }) => `${metadata.display_name}: ${connection_error}`)
            .join('\n'),
        ),
      (error) => tell(errorText(error)),
    )
    return () => {
      isCurrent = false
    }
  }, [isLocal, formatMessage])

  return null
}
