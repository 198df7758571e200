import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { authenticateProvider, listProviderSecrets } from '../../engine-client/providers/provider-calls.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { fontWeight, radii, surfaces, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { huggingFaceSignInPromptMessages as messages } from './messages.ts'

const PROVIDER = 'huggingface'
const SECRET = `provider_cache:${PROVIDER}`

async function isSignedIn(): Promise<boolean> {
  const secrets = await listProviderSecrets().catch(() => [])
  return secrets.some(({ id, hasSecret, status }) => id === SECRET && hasSecret && status !== 'expired')
}

/** Offers to sign in to Hugging Face, unless the user is already signed in. */
export function HuggingFaceSignInPrompt({
  description,
  onSignedIn,
}: {
  description: string
  onSignedIn?: () => unknown
}) {
  const { formatMessage } = useIntl()
  const { data: isDone = true, again, setData } = useRead(['provider-secrets', PROVIDER], isSignedIn)
  const [isSigningIn, setSigningIn] = useState(false)

  const signIn = async () => {
    setSigningIn(true)
    try {
      await authenticateProvider(PROVIDER)
      toastSuccess(formatMessage(messages.signedIn))
      setData(() => true)
      onSignedIn?.()
    } catch (error) {
      toastError(formatMessage(messages.failedToConfigure, { error: errorText(error, 'Unknown error') }))
      await again()
    }
    setSigningIn(false)
  }

  if (isDone) return null
  return (
    <div className={cn('flex items-center gap-3 p-3', surfaces.inset, radii.card)}>
      <div className="min-w-0 flex-1">
        <p className={fontWeight.medium}>{formatMessage(messages.title)}</p>
        <p className={typeScale.meta}>{description}</p>
      </div>
      <Button size="sm" disabled={isSigningIn} icon={isSigningIn && <Spinner />} onClick={() => void signIn()}>
        {formatMessage(isSigningIn ? messages.signingIn : messages.signIn)}
      </Button>
    </div>
  )
}
