import ChevronDown from 'lucide-react/icons/chevron-down'
import ExternalLink from 'lucide-react/icons/external-link'
import Sparkles from 'lucide-react/icons/sparkles'
import { lazy, type ReactNode, Suspense, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { MAKER_OVERVIEW_URL, PRODUCT_PAGE_URL } from '../../../shared/addresses.ts'
import { useComposerScope } from '../../chat/composer/scope.ts'
import { isRoute, type ModelTarget } from '../../chat/composer/target.ts'
import { useChat, useChatScope } from '../../chat/controller/chat-scope.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { CLOUD_PROVIDER_NAMES, SWARM_PROVIDER } from '../../engine/providers/provider-names.ts'
import { Button } from '../../foundation/kit/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../foundation/kit/dropdown-menu.tsx'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { predefinedModelAlias } from '../../foundation/models/predefined-models.ts'
import { readProviderMetadata } from '../../foundation/models/provider-metadata.ts'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { poolModelLabel } from '../switch-model/pool-model-label.ts'
import { modelsBottomBarMessages as messages } from './messages.ts'

const SwitchModelModal = lazy(async () => ({
  default: (await import('../switch-model/switch-model-modal.tsx')).SwitchModelModal,
}))

/** What the engine says of a provider. It is only asked when somebody looks: every open chat has a bar. */
function useMetadata(provider: string | undefined, isWanted: boolean): ProviderEntry['metadata'] | undefined {
  const [metadata, setMetadata] = useState<ProviderEntry['metadata']>()
  const isKnown = metadata !== undefined && metadata.name === provider
  useEffect(() => {
    if (!provider || !isWanted || isKnown) return
    let isCurrent = true
    readProviderMetadata(provider).then(
      (read) => isCurrent && setMetadata(read),
      (error) => console.warn('Failed to get provider default model:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [provider, isWanted, isKnown])
  return isKnown ? metadata : undefined
}

/** The model that really wrote the newest answer, when the provider chose another than the one that was asked for. */
const useResolvedModel = ({ model, provider }: ModelTarget) =>
  useChat(({ messages }) => {
    const newest = messages.findLast(({ role, metadata }) => role === 'assistant' && metadata.userVisible)
    const { inference } = newest?.metadata ?? {}
    const isOfTarget = inference?.provider === provider && inference?.requestedModel === model
    return isOfTarget && inference?.resolvedModel !== model ? inference?.resolvedModel : undefined
  })

/** Says who answers the chat, and leads to another model. */
export function ModelsBottomBar() {
  const intl = useIntl()
  const { formatMessage } = intl
  const setView = useViewNavigation()
  const { sessionId } = useChatScope()
  const isLoading = useChat((chat) => chat.session === undefined)
  const { target, changeTarget, inputRef } = useComposerScope()
  const { model, provider } = target
  const [isOpen, setOpen] = useState(false)
  const [isSwitching, setSwitching] = useState(false)
  const metadata = useMetadata(provider, isOpen || !model)
  const resolvedModel = useResolvedModel(target)

  const isPool = provider === SWARM_PROVIDER
  const poolLabel = isPool ? poolModelLabel(model, intl) : undefined
  const known = isLoading || isRoute(model) ? formatMessage(messages.checking) : poolLabel
  const label = known ?? (model || metadata?.default_model || formatMessage(messages.selectModel))
  const caption = known ?? (model ? predefinedModelAlias(model) : formatMessage(messages.selectModel))
  const providerName = provider && (CLOUD_PROVIDER_NAMES[provider] ?? metadata?.display_name ?? provider)
  const openOutside = (url: string) => void window.desktopBridge.openExternal(url)

  return (
    <>
      <DropdownMenu open={isOpen} onOpenChange={setOpen}>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            icon={isLoading ? <Spinner /> : <Sparkles />}
            data-testid="model-chip"
            data-tour="model-chip"
            title={label}
            className="max-w-64 min-w-0 shrink bg-qv-surface-2 px-2.5 text-qv-ink"
          >
            <span data-testid={isLoading ? 'model-loading-state' : undefined} className="truncate">
              {label}
            </span>
            <ChevronDown aria-hidden className="shrink-0 text-qv-ink-3" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent
          side="top"
          align="start"
          className="w-72"
          // Whoever has looked goes on writing.
          onCloseAutoFocus={(event) => {
            event.preventDefault()
            if (!isSwitching) inputRef.current?.focus()
          }}
        >
          <Fact heading={formatMessage(messages.currentModel)}>
            <span className={fontWeight.medium}>{caption}</span>
            {!isLoading && !poolLabel && providerName && <span className="text-qv-ink-3"> — {providerName}</span>}
          </Fact>
          {resolvedModel && (
            <Fact heading={formatMessage(messages.resolvedModel)}>
              <span title={resolvedModel}>{predefinedModelAlias(resolvedModel)}</span>
            </Fact>
          )}
          <DropdownMenuSeparator />
          <DropdownMenuItem data-testid="model-menu-switch" onSelect={() => setSwitching(true)}>
            <Sparkles />
            {formatMessage(isPool ? messages.changeProvider : messages.changeModel)}
          </DropdownMenuItem>
          {isPool && (
            <>
              <DropdownMenuItem onSelect={() => openOutside(PRODUCT_PAGE_URL)}>
                <ExternalLink />
                {formatMessage(messages.swarmDocs)}
              </DropdownMenuItem>
              <DropdownMenuItem onSelect={() => openOutside(MAKER_OVERVIEW_URL)}>
                <ExternalLink />
                {formatMessage(messages.quorvaneWebsite)}
              </DropdownMenuItem>
            </>
          )}
        </DropdownMenuContent>
      </DropdownMenu>
      {isSwitching && (
        <Suspense>
          <SwitchModelModal
            sessionId={sessionId}
            sessionModel={model}
            sessionProvider={provider}
            setView={setView}
            onModelSelected={(nextModel, nextProvider) => changeTarget({ model: nextModel, provider: nextProvider })}
            onClose={() => {
              setSwitching(false)
              requestAnimationFrame(() => inputRef.current?.focus())
            }}
          />
        </Suspense>
      )}
    </>
  )
}

const Fact = ({ heading, children }: { heading: string; children: ReactNode }) => (
  <>
    <DropdownMenuLabel className={cn('pb-0', typeScale.meta)}>{heading}</DropdownMenuLabel>
    <DropdownMenuLabel className="pt-0.5 wrap-anywhere">{children}</DropdownMenuLabel>
  </>
)
