import { useIntl } from 'react-intl'
import type { LinkReconnect } from '../../../../shared/protocol/link.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { KeyValueList } from '../../../foundation/kit/key-value-list.tsx'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { StatusDot } from '../../../foundation/kit/status-dot.tsx'
import { StatusRow } from '../../../foundation/kit/status-row.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { linkReconnectFailureNote } from './link-texts.ts'
import { quorvaneLinkMessages as messages } from './messages.ts'

const AUDIENCE_NOTE =
  "Signed in, but syncing your contact info to Quorvane didn't go through. Your account works — this is just the mailing audience."
const STAYS_OFF = 'You disconnected this Mac. It stays off the mesh — across restarts too — until you connect.'
const INVITATION =
  'Bring this Mac onto your private mesh so your linked devices can see each other. It reconnects by itself whenever the app starts, until you disconnect.'

export function LinkConnectCard({
  email,
  connecting,
  error,
  reconnect,
  stayingOff,
  connectedIntent,
  audienceSyncFailed,
  onConnect,
  onLogout,
}: {
  email: string
  connecting: boolean
  error?: string | null
  reconnect: LinkReconnect
  stayingOff: boolean
  connectedIntent: boolean
  audienceSyncFailed: boolean
  onConnect: () => unknown
  onLogout: () => void
}) {
  const { formatMessage } = useIntl()
  const failure = reconnect.state === 'failed' ? linkReconnectFailureNote(reconnect.reason) : undefined
  const mesh = (
    <span data-testid="link-mesh-state" className="inline-flex items-center gap-2">
      <StatusDot tone={failure ? 'err' : 'stopped'} />
      {failure?.label.toLowerCase() ?? (stayingOff ? 'disconnected · stays off until you connect' : 'not connected')}
    </span>
  )
  return (
    <div data-testid="link-connect-card">
      <Panel title="Signed in">
        <div className="flex flex-col gap-3">
          <KeyValueList
            aria-label="Account"
            className="-mt-2"
            items={[
              { key: 'account', label: 'Account', value: email },
              { key: 'mesh', label: 'Mesh', value: mesh },
            ]}
          />
          {audienceSyncFailed && (
            <StatusRow tone="warn" testId="link-audience-note" label="Audience" text={AUDIENCE_NOTE} />
          )}
          {failure && <StatusRow tone="err" testId="link-reconnect-failed" {...failure} />}
          {reconnect.state === 'skipped' && connectedIntent && (
            <StatusRow
              tone="warn"
              testId="link-reconnect-skipped"
              label="Not reconnected here"
              text={reconnect.reason}
            />
          )}
          {error && <StatusRow tone="err" label="Connect failed" text={error} />}
          <p className={typeScale.bodyMuted}>{stayingOff ? STAYS_OFF : INVITATION}</p>
          <div className="flex flex-wrap gap-2 pt-1">
            <Button
              variant="primary"
              data-testid="link-connect"
              disabled={connecting}
              icon={connecting && <Spinner />}
              onClick={onConnect}
            >
              {error || failure ? 'Retry connect' : 'Connect to mesh'}
            </Button>
            <Button data-testid="link-logout" disabled={connecting} onClick={onLogout}>
              {formatMessage(messages.signInAgain)}
            </Button>
          </div>
        </div>
      </Panel>
    </div>
  )
}

export function LinkConnectingCard({
  email,
  reconnecting,
  cause,
}: {
  email: string
  reconnecting: boolean
  cause?: string | null
}) {
  return (
    <div data-testid="link-connecting">
      <Panel title={reconnecting ? 'Reconnecting' : 'Connecting'}>
        <div role="status" className="flex flex-col items-center gap-1 py-6 text-center">
          <Spinner className="mb-2 size-5 text-qv-accent-text" />
          <p className={typeScale.body}>
            {reconnecting ? 'Bringing this Mac back onto your private mesh' : 'Joining your private mesh'}
          </p>
          <p className={cn('wrap-anywhere', typeScale.meta)}>{email}</p>
        </div>
        {reconnecting && cause && <StatusRow tone="warn" testId="link-reconnect-cause" label="Why" text={cause} />}
      </Panel>
    </div>
  )
}
