import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { checkProviderConnection } from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { providerCardMessages as messages } from '../selection/messages.ts'

/** Why a provider cannot be reached. One that failed before is asked again: that may have been mended. */
export function useConnectionProblem(provider: ProviderEntry | undefined): string | undefined {
  const { formatMessage } = useIntl()
  const [status, setStatus] = useState<Awaited<ReturnType<typeof checkProviderConnection>>>()
  const hasFailed = provider?.connection_error || provider?.local_server_not_running
  const id = hasFailed ? provider?.name : undefined
  useEffect(() => {
    if (!id) return
    let isCurrent = true
    checkProviderConnection(id).then(
      (checked) => isCurrent && setStatus(checked),
      (error) => console.warn(`Could not check the connection of ${id}:`, error),
    )
    return () => {
      isCurrent = false
    }
  }, [id])
  if (!status || status.providerId !== id) return undefined
  const { connectionError, localServerNotRunning: origin } = status
  return connectionError || (origin && formatMessage(messages.notRunningText, { origin })) || undefined
}
