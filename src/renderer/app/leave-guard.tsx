import { type ReactNode, use, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { UNSAFE_NavigationContext as NavigationContext, type Navigator, parsePath } from 'react-router'
import { ConfirmationModal } from '../foundation/kit/confirmation-modal.tsx'
import { discardRequest } from '../foundation/kit/discard-request.ts'
import { closeDialogs, unsavedWork } from '../foundation/navigation/unsaved-work.ts'

const CHAT = '/pair?'

/** The page that an address leads to. Each chat is one. */
function pageOf(to: Parameters<Navigator['push']>[0]): string {
  const { pathname = '/', search } = typeof to === 'string' ? parsePath(to) : to
  const chat = pathname === '/pair' && new URLSearchParams(search).get('resumeSessionId')
  return chat ? `${CHAT}${chat}` : pathname
}
const pageIn = (url: string | null | undefined) => pageOf(new URL(url ?? '', window.location.href).hash.slice(1))

function mayLeaveFor(from: string, to: string): boolean {
  if (from === to) return true
  if (unsavedWork().length > 0) return false
  // Chats stay mounted, and a dialog of one would stand over the other.
  if (from.startsWith(CHAT)) closeDialogs()
  return true
}

/**
 * Asks before the sidebar, a menu, a link or a step in the window's history takes a page away that holds unsaved work.
 * The router's own blocker needs a data router, so the question stands in the one call through which links go, and
 * before the router hears of the steps.
 */
export function LeaveGuard({ children }: { children: ReactNode }) {
  const intl = useIntl()
  const context = use(NavigationContext)
  const [waiting, setWaiting] = useState<{ leave: () => void }>()
  /** Which place in the window's history the router shows. */
  const shown = useRef(window.navigation.currentEntry?.key)

  const guarded = useMemo(() => {
    const push: Navigator['push'] = (to, ...rest) => {
      const leave = () => {
        context.navigator.push(to, ...rest)
        shown.current = window.navigation.currentEntry?.key
      }
      if (mayLeaveFor(pageIn(window.location.href), pageOf(to))) leave()
      else setWaiting({ leave })
    }
    return { ...context, navigator: { ...context.navigator, push } }
  }, [context])

  // In this phase, so that it hears of a step before the router around it does.
  useLayoutEffect(() => {
    /** Where the person goes although they lose work. */
    let allowed: string | undefined
    // The address has changed by now. It is put back before the router knows, and the step is made again after a yes.
    const onStep = (event: PopStateEvent) => {
      const to = window.navigation.currentEntry
      const from = window.navigation.entries().find(({ key }) => key === shown.current)
      if (!to || !from || to.key === allowed || mayLeaveFor(pageIn(from.url), pageIn(to.url))) {
        allowed = undefined
        // One that was put back is where the router has been all the time.
        if (to?.key === shown.current) event.stopImmediatePropagation()
        shown.current = to?.key
        return
      }
      event.stopImmediatePropagation()
      const steps = to.index - from.index
      window.history.go(-steps)
      const leave = () => {
        allowed = to.key
        window.history.go(steps)
      }
      setWaiting({ leave })
    }
    window.addEventListener('popstate', onStep)
    return () => window.removeEventListener('popstate', onStep)
  }, [])

  function answer(mayLeave: boolean) {
    setWaiting(undefined)
    if (!mayLeave) return
    for (const { discard } of unsavedWork()) discard?.()
    waiting?.leave()
  }

  return (
    <NavigationContext value={guarded}>
      {children}
      {/* It is here already: the step that is put back would break off the loading of a file. */}
      {waiting && (
        <ConfirmationModal
          isOpen
          {...discardRequest(intl)}
          onConfirm={() => answer(true)}
          onCancel={() => answer(false)}
        />
      )}
    </NavigationContext>
  )
}
