import { lazy, Suspense, useCallback, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useIsLocalEdition } from '../../engine-client/edition/use-edition.ts'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { sessionsMessages as messages } from './messages.ts'
import { SessionListView } from './session-list-view.tsx'

const LinkedSessionsCatalog = lazy(() => import('./linked/linked-sessions-catalog.tsx'))

type Scope = 'local' | 'linked'

/**
 * Switches between the two session lists. Each of them renders its own switch, so after a change the new switch has to
 * take focus from the one that was unmounted.
 */
function ScopeSwitch({
  scope,
  wasUsed,
  onChange,
}: {
  scope: Scope
  wasUsed: boolean
  onChange: (scope: Scope) => void
}) {
  const { formatMessage } = useIntl()
  const control = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (wasUsed) control.current?.querySelector<HTMLElement>('[aria-checked=true]')?.focus()
  }, [wasUsed])
  return (
    <Segmented
      ref={control}
      aria-label={formatMessage(messages.scopeLabel)}
      value={scope}
      onChange={onChange}
      options={[
        { value: 'local', label: formatMessage(messages.scopeLocal) },
        { value: 'linked', label: formatMessage(messages.scopeLinked) },
      ]}
    />
  )
}

export default function SessionsView() {
  const setView = useViewNavigation()
  const isLocal = useIsLocalEdition()
  const [chosen, choose] = useState<Scope>()
  const open = useCallback(
    (resumeSessionId: string) => setView('pair', { disableAnimation: true, resumeSessionId }),
    [setView],
  )
  const navigation = isLocal && (
    <ScopeSwitch scope={chosen ?? 'local'} wasUsed={chosen !== undefined} onChange={choose} />
  )
  if (!isLocal || chosen !== 'linked') return <SessionListView onSelectSession={open} navigation={navigation} />
  return (
    <Suspense>
      <LinkedSessionsCatalog navigation={navigation} />
    </Suspense>
  )
}
