import RefreshCw from 'lucide-react/icons/refresh-cw'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { errorText } from '../../../shared/error-text.ts'
import { saveDefaultModel } from '../../engine/configuration/defaults.ts'
import { listProvidersWithStatus } from '../../engine/providers/provider-calls.ts'
import { useConfig } from '../../foundation/config/config-provider.tsx'
import { Button } from '../../foundation/kit/button.tsx'
import { EmptyState } from '../../foundation/kit/empty-state.tsx'
import { surfaces } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { Loader } from '../../foundation/mascot/loader.tsx'
import { MascotTile } from '../../foundation/mascot/mascot-tile.tsx'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'
import { AlertBox } from '../alert-box.tsx'
import { ConnectionFailure } from '../connections/connection-help.tsx'
import { TELEMETRY_ENABLED } from '../telemetry/telemetry-consent-prompt.tsx'
import { onboardingGuardMessages as messages } from './messages.ts'
import { OnboardingLayout, StepHeading } from './onboarding-layout.tsx'
import { OnboardingSuccess } from './onboarding-success.tsx'
import { checkProvider } from './provider-check.ts'
import { ProviderSelector } from './provider-selector.tsx'

type Step = 'checking' | 'unreachable' | 'choosing' | 'ready'

/** Nobody can chat before somebody answers: until then the first start stands in place of the App. */
export default function OnboardingGuard({ children }: { children: ReactNode }) {
  const { formatMessage } = useIntl()
  const navigate = useNavigate()
  const { upsert } = useConfig()
  const { getFallbackModelAndProvider, refreshCurrentModelAndProvider } = useModelAndProvider()
  const [step, setStep] = useState<Step>('checking')
  const [configured, setConfigured] = useState<{ id: string; name: string }>()
  const [configureError, setConfigureError] = useState('')
  const running = useRef<AbortController>(undefined)

  const check = useEffectEvent(async () => {
    running.current?.abort()
    const mine = new AbortController()
    running.current = mine
    const found = await checkProvider(getFallbackModelAndProvider, refreshCurrentModelAndProvider, mine.signal)
    if (!mine.signal.aborted) setStep(found === null ? 'unreachable' : found ? 'ready' : 'choosing')
  })
  useEffect(() => {
    if (step === 'checking') void check()
  }, [step])
  useEffect(() => () => running.current?.abort(), [])

  const configure = async (id: string, modelId?: string) => {
    setConfigureError('')
    try {
      const entry = (await listProvidersWithStatus()).find(({ name }) => name === id)
      await saveDefaultModel(id, modelId ?? entry?.metadata.default_model)
      await refreshCurrentModelAndProvider()
      setConfigured({ id, name: entry?.metadata.display_name || id })
    } catch (error) {
      setConfigureError(formatMessage(messages.configureFailed, { provider: id, error: errorText(error) }))
    }
  }

  const finish = async (sharesUsage: boolean) => {
    await upsert(TELEMETRY_ENABLED, sharesUsage).catch((error) =>
      console.error('Failed to save telemetry preference:', error),
    )
    navigate('/', { replace: true })
    setStep('ready')
  }

  if (step === 'ready') return children
  if (step === 'checking')
    return (
      // An engine that answers at once is not announced.
      <div className="flex h-full animate-qv-fade-in items-center justify-center [animation-delay:1s] [animation-fill-mode:both]">
        <Loader className="size-10" />
      </div>
    )
  if (step === 'unreachable')
    return (
      <div
        data-testid="onboarding-server-error"
        className={cn('flex h-full items-center justify-center overflow-y-auto p-6', surfaces.page)}
      >
        <EmptyState
          icon={<MascotTile size="md" className="size-24!" />}
          iconPlate="bare"
          title={formatMessage(messages.checkProviderErrorTitle)}
          body={formatMessage(messages.checkProviderErrorDescription)}
          action={
            <Button variant="primary" icon={<RefreshCw />} onClick={() => setStep('checking')}>
              {formatMessage(messages.retry)}
            </Button>
          }
        />
      </div>
    )
  if (configured)
    return <OnboardingSuccess provider={configured} foot={formatMessage(messages.successFoot)} onFinish={finish} />
  return (
    <OnboardingLayout
      testId="onboarding-welcome"
      greeting={formatMessage(messages.welcomeTitle)}
      lead={formatMessage(messages.welcomeDescription)}
      foot={formatMessage(messages.welcomeFoot)}
    >
      <StepHeading step={formatMessage(messages.stepPick)} title={formatMessage(messages.pickTitle)} />
      {configureError && (
        <AlertBox testId="onboarding-configure-error">
          <ConnectionFailure error={configureError} />
        </AlertBox>
      )}
      <ProviderSelector onConfigured={configure} />
    </OnboardingLayout>
  )
}
