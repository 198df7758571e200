import LogIn from 'lucide-react/icons/log-in'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { authenticateProvider } from '../../engine/providers/provider-calls.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { providerConfigFormMessages as messages } from './messages.ts'
import type { ProviderFormProps } from './provider-credentials-form.tsx'

/** For providers in which one signs in through the browser. */
export function ProviderSignIn({ provider, onConfigured, onError }: ProviderFormProps) {
  const { formatMessage } = useIntl()
  const [isSigningIn, setSigningIn] = useState(false)
  const { display_name: providerName, config_keys: keys } = provider.metadata

  const signIn = async () => {
    setSigningIn(true)
    try {
      await authenticateProvider(provider.name)
      await onConfigured(provider.name)
    } catch (error) {
      onError(formatMessage(messages.signInFailed, { reason: errorText(error) }))
    }
    setSigningIn(false)
  }

  return (
    <div className="flex flex-col gap-3">
      <Button
        variant="primary"
        icon={isSigningIn ? <Spinner /> : <LogIn />}
        disabled={isSigningIn}
        className="w-full"
        onClick={() => void signIn()}
      >
        {isSigningIn ? formatMessage(messages.signingIn) : formatMessage(messages.signInWith, { providerName })}
      </Button>
      <p className={typeScale.meta}>
        {formatMessage(
          keys.some((key) => key.device_code_flow) ? messages.deviceCodeFlowHint : messages.browserWindowOpen,
        )}
      </p>
    </div>
  )
}
