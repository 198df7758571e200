import Scale from 'lucide-react/icons/scale'
import ScrollText from 'lucide-react/icons/scroll-text'
import { useEffect, useRef } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { supervisorTabsMessages as messages } from '../messages.ts'
import { supervisorNavItem } from './supervisor-nav-item.ts'
import { SUPERVISOR_ROUTES, type SupervisorTab } from './supervisor-routes.ts'

const { icon: JobsIcon } = supervisorNavItem()
const icons = { jobs: <JobsIcon />, rules: <Scale />, audit: <ScrollText /> }

/**
 * Whether the user has just switched tabs with the tab strip. Each tab is a separate page with its own strip, so the
 * strip of the new page has to take focus.
 */
let wasTabClicked = false

export function SupervisorTabs({ current }: { current: SupervisorTab }) {
  const { formatMessage } = useIntl()
  const navigate = useNavigate()
  const strip = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (wasTabClicked)
      strip.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus({ preventScroll: true })
    wasTabClicked = false
  }, [])
  return (
    <Segmented
      ref={strip}
      data-testid="supervisor-tabs"
      data-clear-of-chrome="true"
      aria-label={formatMessage(messages.aria)}
      value={current}
      onChange={(tab) => {
        wasTabClicked = true
        navigate(SUPERVISOR_ROUTES[tab])
      }}
      options={(['jobs', 'rules', 'audit'] as const).map((tab) => ({
        value: tab,
        label: formatMessage(messages[tab]),
        icon: icons[tab],
      }))}
    />
  )
}
