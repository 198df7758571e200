import { useEffect, useEffectEvent } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { engineLoss } from '../../engine/connection/engine-connection.ts'
import { useEdition } from '../../engine/edition/use-edition.ts'
import { listProvidersWithStatus } from '../../engine/providers/provider-calls.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { providerConnectionsMessages as messages } from './messages.ts'

/** Says once, when a window opens, which providers cannot be reached. */
export function ProviderConnectionsWatcher() {
  const { formatMessage } = useIntl()
  const { isLocal } = useEdition()

  const tell = useEffectEvent((message: string) => {
    if (message) toastError(formatMessage(messages.attention), message)
  })
  useEffect(() => {
    if (!isLocal) return
    listProvidersWithStatus().then(
      (providers) =>
        tell(
          providers
            .filter((provider) => provider.connection_error)
            .map(({ metadata, connection_error }) => `${metadata.display_name}: ${connection_error}`)
            .join('\n'),
        ),
      // An engine that is away is no provider's fault, and the screens say what to do.
      (error) => void (engineLoss.get() || tell(errorText(error))),
    )
  }, [isLocal])

  return null
}
