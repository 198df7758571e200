import ChevronDown from 'lucide-react/icons/chevron-down'
import ExternalLink from 'lucide-react/icons/external-link'
import Sparkles from 'lucide-react/icons/sparkles'
import { lazy, Suspense, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { MAKER_OVERVIEW_URL, PRODUCT_PAGE_URL } from '../../../shared/addresses.ts'
import { useComposerScope } from '../../chat/composer/scope.ts'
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

/** Says who answers the chat, and leads to another model. */
export default function ModelsBottomBar() {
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

  const isPool = provider === SWARM_PROVIDER
  const poolLabel = isPool ? poolModelLabel(model, intl) : undefined
  const label = poolLabel ?? (model || metadata?.default_model || formatMessage(messages.selectModel))
  const caption = poolLabel ?? (model ? predefinedModelAlias(model) : formatMessage(messages.selectModel))
  const providerName = provider && (CLOUD_PROVIDER_NAMES[provider] ?? metadata?.display_name ?? provider)
  const checking = formatMessage(messages.checking)
  const openOutside = (url: string) => void window.desktopBridge.openExternal(url)

  return (
    <>
      <DropdownMenu open={isOpen} onOpenChange={setOpen}>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            icon={isLoading ? <Spinner /> : <Sparkles />}
            data-testid="model-chip"
            title={isLoading ? checking : label}
            className="max-w-64 min-w-0 shrink bg-qv-surface-2 px-2.5 text-qv-ink"
          >
            <span data-testid={isLoading ? 'model-loading-state' : undefined} className="truncate">
              {isLoading ? checking : label}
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
          <DropdownMenuLabel className={cn('pb-0', typeScale.meta)}>
            {formatMessage(messages.currentModel)}
          </DropdownMenuLabel>
          <DropdownMenuLabel className="pt-0.5 wrap-anywhere">
            <span className={fontWeight.medium}>{isLoading ? checking : caption}</span>
            {!isLoading && !poolLabel && providerName && <span className="text-qv-ink-3"> — {providerName}</span>}
          </DropdownMenuLabel>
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
