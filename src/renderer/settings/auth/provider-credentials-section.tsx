import KeyRound from 'lucide-react/icons/key-round'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { authenticateProvider, listProviderSecrets } from '../../engine-client/providers/provider-calls.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { LoadingLine } from '../../foundation/kit/spinner.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { ReadErrorBlock } from '../cards/read-error-block.tsx'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import { CredentialRow } from './credential-row.tsx'
import { authSettingsMessages as messages } from './messages.ts'

export default function ProviderCredentialsSection() {
  const { formatMessage } = useIntl()
  const { data: credentials, error } = useRead(['provider-secrets'], listProviderSecrets)

  async function signIn(providerId: string) {
    try {
      await authenticateProvider(providerId)
    } catch (error) {
      return toastError(formatMessage(messages.failedToConfigure, { error: errorText(error, 'Unknown error') }))
    }
    toastSuccess(formatMessage(messages.signedIn))
  }

  return (
    <div id="auth">
      <SettingsCard
        data-tour="settings-auth-credentials"
        title={
          <span className="flex items-center gap-2">
            <KeyRound aria-hidden className="size-4 text-qv-ink-3" />
            {formatMessage(messages.title)}
          </span>
        }
        description={formatMessage(messages.description)}
      >
        {error !== undefined ? (
          <ReadErrorBlock title={formatMessage(messages.failedToLoad)} error={error} />
        ) : credentials?.length ? (
          credentials.map((credential) => (
            <CredentialRow key={`${credential.provider} ${credential.id}`} credential={credential} onSignIn={signIn} />
          ))
        ) : (
          <SettingsBlock className="py-5">
            {credentials ? (
              <p className={typeScale.bodyMuted}>{formatMessage(messages.empty)}</p>
            ) : (
              <LoadingLine>{formatMessage(messages.loading)}</LoadingLine>
            )}
          </SettingsBlock>
        )}
      </SettingsCard>
    </div>
  )
}
