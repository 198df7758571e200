import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { Panel } from '../../foundation/kit/panel.tsx'
import {
  focusRing,
  fontWeight,
  surfaces,
  tabularNums,
  toneText,
  transitionColors,
  typeScale,
} from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { logRejection } from '../../stores/log-rejection.ts'
import { collectDeskAsks, type DeskAsks } from '../../work/desk/desk-asks.ts'
import { deskRoute } from '../../work/desk/desk-identity.ts'
import { useFrozenWhilePointing } from '../sessions/frozen-rows.ts'
import { projectLandingMessages as messages } from './messages.ts'

const NO_DESKS: DeskAsks[] = []

const readWaitingDesks = () =>
  logRejection(window.desktopBridge.vevevWorkList().then(collectDeskAsks), 'Failed to read the agent roster:')

const POLL_MS = 15_000

/** Lists the desks whose agent is waiting for the user. */
export function WaitingDesks() {
  const { formatMessage } = useIntl()
  const navigate = useNavigate()
  const { data = NO_DESKS } = useRead(['desk', 'waiting'], readWaitingDesks, { every: POLL_MS, what: 'the agents' })
  // Don't add or remove rows while the pointer is moving over a list. Otherwise the sessions below would shift under
  // the pointer.
  const desks = useFrozenWhilePointing(data)
  if (desks.length === 0) return null

  const needs = ({ asks, drafts, held, error }: DeskAsks) =>
    error === undefined
      ? [
          asks > 0 && formatMessage(messages.openAsks, { count: asks }),
          drafts > 0 && formatMessage(messages.pendingDrafts, { count: drafts }),
          held && formatMessage(messages.deskHeld, { reason: held }),
        ]
          .filter(Boolean)
          .join(' · ')
      : formatMessage(messages.deskUnreadable, { error })
  return (
    <Panel title={formatMessage(messages.needsTitle)} count={desks.length} padded={false}>
      <div data-testid="landing-desks" className="flex flex-col divide-y divide-qv-border">
        {desks.map((desk) => (
          <button
            key={desk.dir}
            type="button"
            title={desk.dir}
            onClick={() => navigate(deskRoute(desk.dir))}
            className={cn(
              'flex min-h-11 w-full flex-wrap items-center justify-between gap-x-4 gap-y-1 px-4 py-2 text-left',
              surfaces.hover,
              focusRing,
              'focus-visible:-outline-offset-2',
              transitionColors,
            )}
          >
            <span className={cn('min-w-0 truncate', typeScale.body)}>{desk.name}</span>
            <span className={cn('min-w-0 text-qv-meta wrap-anywhere', fontWeight.medium, tabularNums, toneText.warn)}>
              {needs(desk)}
            </span>
          </button>
        ))}
      </div>
    </Panel>
  )
}
