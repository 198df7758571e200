import KeyRound from 'lucide-react/icons/key-round'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ProviderCredential } from '../../../shared/protocol/providers.ts'
import {
  authenticateProvider,
  deleteProviderSecret,
  listProviderSecrets,
} from '../../engine/providers/provider-calls.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { LoadingLine } from '../../foundation/kit/spinner.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import { CredentialRow } from './credential-row.tsx'
import { authSettingsMessages as messages } from './messages.ts'

const readSecrets = () => answerInTime(listProviderSecrets())
const reasonOf = (error: unknown) => ({ error: errorText(error, 'Unknown error') })

export default function ProviderCredentialsSection() {
  const { formatMessage } = useIntl()
  const { currentProvider } = useModelAndProvider()
  const { data: credentials, error, again: load } = useRead(['provider-secrets'], readSecrets)
  /** It stays while its dialog fades. */
  const [asked, setAsked] = useState<ProviderCredential>()
  const [deletion, setDeletion] = useState<'asking' | 'running'>()

  async function signIn(providerId: string) {
    try {
      await authenticateProvider(providerId)
    } catch (error) {
      return toastError(formatMessage(messages.failedToConfigure, reasonOf(error)))
    }
    toastSuccess(formatMessage(messages.signedIn))
    await load()
  }

  async function remove({ id }: ProviderCredential) {
    setDeletion('running')
    try {
      await answerInTime(deleteProviderSecret(id))
    } catch (error) {
      setDeletion((now) => now && 'asking')
      return toastError(formatMessage(messages.failedToDelete, reasonOf(error)))
    }
    toastSuccess(formatMessage(messages.deleted))
    setDeletion(undefined)
    await load()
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
        {error === undefined && credentials?.length ? (
          credentials.map((credential) => (
            <CredentialRow
              key={`${credential.provider} ${credential.id}`}
              credential={credential}
              isDeleting={deletion === 'running' && asked?.id === credential.id}
              onSignIn={signIn}
              onDelete={() => {
                setAsked(credential)
                setDeletion('asking')
              }}
            />
          ))
        ) : (
          <SettingsBlock className="py-5">
            {error !== undefined ? (
              <ErrorLine>{`${formatMessage(messages.failedToLoad)}: ${errorText(error)}`}</ErrorLine>
            ) : !credentials ? (
              <LoadingLine>{formatMessage(messages.loading)}</LoadingLine>
            ) : (
              <p className={typeScale.bodyMuted}>{formatMessage(messages.empty)}</p>
            )}
          </SettingsBlock>
        )}
      </SettingsCard>
      {asked && (
        <ConfirmationModal
          isOpen={deletion !== undefined}
          isSubmitting={deletion === 'running'}
          title={formatMessage(messages.deleteTitle)}
          message={formatMessage(messages.deleteMessage, { name: asked.name, provider: asked.providerDisplayName })}
          detail={asked.provider === currentProvider && formatMessage(messages.activeProviderWarning)}
          confirmLabel={formatMessage(messages.delete)}
          cancelLabel={formatMessage(messages.cancel)}
          confirmVariant="destructive"
          onConfirm={() => void remove(asked)}
          onCancel={() => setDeletion(undefined)}
        />
      )}
    </div>
  )
}
