import { lazy, type ReactNode, Suspense, use, useMemo, useState } from 'react'
import { UNSAFE_NavigationContext as NavigationContext, type Navigator, parsePath } from 'react-router'
import { unsavedWork } from '../foundation/navigation/unsaved-work.ts'

const LeaveQuestion = lazy(() => import('./leave-question.tsx'))

const pathOf = (to: Parameters<Navigator['push']>[0]) => (typeof to === 'string' ? parsePath(to) : to).pathname || '/'

/**
 * Asks before the sidebar, a menu or a link takes a page away that holds unsaved work. The router's own blocker needs
 * a data router, so the question stands in the one call through which all of them go.
 */
export function LeaveGuard({ children }: { children: ReactNode }) {
  const navigation = use(NavigationContext)
  const [waiting, setWaiting] = useState<{ leave: () => void }>()

  const guarded = useMemo(() => {
    const push: Navigator['push'] = (to, ...rest) => {
      const leave = () => navigation.navigator.push(to, ...rest)
      const staysOnPage = pathOf(to) === pathOf(window.location.hash.slice(1))
      if (staysOnPage || unsavedWork().length === 0) leave()
      else setWaiting({ leave })
    }
    return { ...navigation, navigator: { ...navigation.navigator, push } }
  }, [navigation])

  function answer(mayLeave: boolean) {
    setWaiting(undefined)
    if (!mayLeave) return
    for (const { discard } of unsavedWork()) discard?.()
    waiting?.leave()
  }

  return (
    <NavigationContext value={guarded}>
      {children}
      <Suspense>{waiting && <LeaveQuestion onAnswer={answer} />}</Suspense>
    </NavigationContext>
  )
}
