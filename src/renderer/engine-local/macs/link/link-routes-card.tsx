import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { LinkRoute, LinkStatus } from '../../../../shared/protocol/link.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { StatusDot } from '../../../foundation/kit/status-dot.tsx'
import { fontWeight, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { linkRouteSummary } from './link-texts.ts'
import { routeMessages as messages } from './messages.ts'

function LinkRouteRow({ server, route }: { server: 'worker' | 'control'; route: LinkRoute }) {
  const intl = useIntl()
  const { formatMessage } = intl
  const [isOpen, setOpen] = useState(false)
  const { tone, text } = linkRouteSummary(intl, route)
  const name = formatMessage(messages[server])
  const decided = Date.parse(route.decidedAt) ? new Date(route.decidedAt).toLocaleString(intl.locale) : '—'
  return (
    <div data-testid={`link-route-${server}`} className="flex flex-col gap-1 px-4 py-3 wrap-anywhere">
      <div className="flex items-center justify-between gap-3">
        <div className="flex min-w-0 flex-col gap-0.5">
          <span className={cn(typeScale.body, fontWeight.medium)}>{name}</span>
          <span className={cn('flex items-center gap-2', typeScale.bodyMuted)}>
            <StatusDot tone={tone} />
            {text}
          </span>
        </div>
        <Button
          size="sm"
          variant="ghost"
          className="-mr-2.5"
          data-testid={`link-route-${server}-details`}
          aria-label={name}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {formatMessage(isOpen ? messages.hideDetails : messages.details)}
        </Button>
      </div>
      {isOpen && (
        <ul className={cn('flex flex-col gap-0.5 pl-4', typeScale.meta)}>
          <li>{formatMessage(messages.server, { host: route.host })}</li>
          {route.reason && <li>{formatMessage(messages.whyNotTailnet, { reason: route.reason })}</li>}
          {route.lastFailure && <li>{formatMessage(messages.lastFailure, { reason: route.lastFailure })}</li>}
          <li>{formatMessage(messages.decided, { date: decided })}</li>
        </ul>
      )}
    </div>
  )
}

export function LinkRoutesCard({ routes: { worker, control } }: { routes: LinkStatus['routes'] }) {
  const { formatMessage } = useIntl()
  if (!worker && !control) return null
  return (
    <div data-testid="link-routes">
      <Panel title={formatMessage(messages.routes)} padded={false}>
        <div className="divide-y divide-qv-border">
          {worker && <LinkRouteRow server="worker" route={worker} />}
          {control && <LinkRouteRow server="control" route={control} />}
        </div>
      </Panel>
    </div>
  )
}
