import LogIn from 'lucide-react/icons/log-in'
import RefreshCw from 'lucide-react/icons/refresh-cw'
import Trash2 from 'lucide-react/icons/trash-2'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { ProviderCredential } from '../../../shared/protocol/providers.ts'
import { refreshReads } from '../../engine-client/reads/reads.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Chip } from '../../foundation/kit/chip.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { SettingsRow } from '../cards/settings-row.tsx'
import { DeleteCredentialPrompt, useCredentialDeletion } from './delete-credential-prompt.tsx'
import { authSettingsMessages as messages } from './messages.ts'

export function CredentialRow({
  credential,
  onSignIn,
}: {
  credential: ProviderCredential
  onSignIn: (providerId: string) => Promise<unknown>
}) {
  const { formatMessage, formatDate } = useIntl()
  const { providerDisplayName, name, storage, expiresAt, status, canConfigure, configureProvider } = credential
  const { isRunning: isDeleting } = useCredentialDeletion(credential.id)
  const [isAsking, setAsking] = useState(false)
  const isExpired = status === 'expired'
  const wasSignedIn = credential.hasSecret || credential.configured
  const dateOf = (text: string) =>
    Number.isNaN(Date.parse(text)) ? text : formatDate(text, { dateStyle: 'medium', timeStyle: 'short' })
  return (
    <SettingsRow
      data-testid="auth-secret-row"
      title={
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
          {providerDisplayName}
          <Chip>
            {formatMessage(storage === 'provider_cache' ? messages.storageProviderCache : messages.storageSecretStore)}
          </Chip>
          {expiresAt && (
            <Chip tone={isExpired ? 'err' : 'ok'}>
              {formatMessage(isExpired ? messages.expiredAt : messages.expiresAt, { date: dateOf(expiresAt) })}
            </Chip>
          )}
        </span>
      }
      description={<p className="pt-0.5 font-mono text-qv-mono">{name}</p>}
      control={(labels) => (
        <>
          {canConfigure && configureProvider && (
            <Button
              size="sm"
              icon={wasSignedIn ? <RefreshCw /> : <LogIn />}
              onClick={() => onSignIn(configureProvider)}
            >
              {formatMessage(wasSignedIn ? messages.reauthorize : messages.signIn)}
            </Button>
          )}
          {credential.canDelete && (
            <Button
              size="sm"
              variant="ghost"
              iconOnly
              className="rounded-full"
              icon={isDeleting ? <Spinner /> : <Trash2 />}
              disabled={isDeleting}
              aria-label={formatMessage(messages.deleteCredential)}
              aria-describedby={labels['aria-describedby']}
              title={formatMessage(messages.deleteCredential)}
              onClick={() => {
                // Read again what uses this credential, because another window may have changed it.
                void refreshReads('provider-users')
                setAsking(true)
              }}
            />
          )}
          <DeleteCredentialPrompt credential={credential} isOpen={isAsking} onClose={() => setAsking(false)} />
        </>
      )}
    />
  )
}
