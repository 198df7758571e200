import { useState } from 'react'
import type { LinkRoute, LinkStatus } from '../../../../shared/protocol/link.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { StatusDot } from '../../../foundation/kit/status-dot.tsx'
import { fontWeight, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { linkRouteSummary } from './link-texts.ts'

const serverNames = { worker: 'Sign-in server', control: 'Mesh control server' }

function LinkRouteRow({ server, route }: { server: keyof typeof serverNames; route: LinkRoute }) {
  const [isOpen, setOpen] = useState(false)
  const { tone, text } = linkRouteSummary(route)
  return (
    <div data-testid={`link-route-${server}`} className="flex flex-col gap-1 px-4 py-3 wrap-anywhere">
      <div className="flex items-center justify-between gap-3">
        <div className="flex min-w-0 flex-col gap-0.5">
          <span className={cn(typeScale.body, fontWeight.medium)}>{serverNames[server]}</span>
          <span className={cn('flex items-center gap-2', typeScale.bodyMuted)}>
            <StatusDot tone={tone} />
            {text}
          </span>
        </div>
        <Button
          size="sm"
          variant="ghost"
          data-testid={`link-route-${server}-details`}
          aria-label={serverNames[server]}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? 'Hide details' : 'Details'}
        </Button>
      </div>
      {isOpen && (
        <ul className={cn('flex flex-col gap-0.5 pl-4', typeScale.meta)}>
          <li>Server: {route.host}</li>
          {route.reason && <li>Why not the tailnet: {route.reason}</li>}
          {route.lastFailure && <li>Last failure: {route.lastFailure}</li>}
          <li>Decided: {Date.parse(route.decidedAt) ? new Date(route.decidedAt).toLocaleString() : '—'}</li>
        </ul>
      )}
    </div>
  )
}

export function LinkRoutesCard({ routes: { worker, control } }: { routes: LinkStatus['routes'] }) {
  if (!worker && !control) return null
  return (
    <div data-testid="link-routes">
      <Panel title="How Link reaches its servers" padded={false}>
        <div className="divide-y divide-qv-border">
          {worker && <LinkRouteRow server="worker" route={worker} />}
          {control && <LinkRouteRow server="control" route={control} />}
        </div>
      </Panel>
    </div>
  )
}
