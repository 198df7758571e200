import { useState } from 'react'
import { useIntl } from 'react-intl'
import { MAKER_OVERVIEW_URL } from '../../shared/addresses.ts'
import { MAKER_NAME } from '../../shared/product.ts'
import { BrandMark } from '../foundation/kit/brand-mark.tsx'
import { focusRing, fontWeight, layers, radii, transitionColors } from '../foundation/look/class-maps.ts'
import { cn } from '../foundation/look/cn.ts'
import { useFloatingChrome } from '../foundation/window/floating-chrome.ts'
import { useChat, useChatScope } from './controller/chat-scope.ts'
import { baseChatMessages as messages } from './messages.ts'
import { SessionTitleBand } from './title/session-title-band.tsx'

/** The chat's name, between what floats over the top corners of the window. */
export function TopBand({ height }: { height: string }) {
  const { isActiveSession, controller } = useChatScope()
  const session = useChat((chat) => chat.session)
  return (
    <>
      <div
        data-testid="session-topbar-hairline"
        className="pointer-events-none absolute inset-x-0 top-0 border-b border-qv-border"
        style={{ height }}
      />
      {session && (
        <SessionTitleBand
          session={session}
          active={isActiveSession}
          onSessionChange={controller.get().updateSession}
          className={cn('absolute inset-x-0 top-0 h-12', layers.chrome)}
        />
      )}
      <RightCorner />
    </>
  )
}

/** The pills of the rail, and the maker's mark. */
function RightCorner() {
  const { formatMessage } = useIntl()
  const { pillCorner } = useChatScope()
  const [element, setElement] = useState<HTMLElement | null>(null)
  useFloatingChrome(element, 'right')
  return (
    <div className={cn('pointer-events-none absolute inset-x-0 top-0 @container flex justify-end', layers.chrome)}>
      <div
        ref={setElement}
        data-testid="session-brand-corner"
        data-floating-chrome
        className="pointer-events-auto mr-2 flex h-12 max-w-3/5 items-center gap-1 @md:mr-4 @md:gap-2"
      >
        <div ref={pillCorner.set} className="contents" />
        <a
          href={MAKER_OVERVIEW_URL}
          target="_blank"
          rel="noreferrer"
          title={formatMessage(messages.brandTitle)}
          data-testid="local-edition-badge"
          className={cn(
            'flex shrink-0 items-center gap-1.5 px-2 py-1 text-qv-meta text-qv-ink-2 hover:bg-qv-surface-2 hover:text-qv-ink',
            fontWeight.medium,
            radii.control,
            focusRing,
            transitionColors,
          )}
        >
          <span data-testid="brand-mark" className="contents">
            <BrandMark className="size-4" />
          </span>
          <span className="@max-[560px]:sr-only">{MAKER_NAME}</span>
        </a>
      </div>
    </div>
  )
}
