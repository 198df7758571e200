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
import { connectMessages as messages, quorvaneLinkMessages } from './messages.ts'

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
  const intl = useIntl()
  const { formatMessage } = intl
  const failure = reconnect.state === 'failed' ? linkReconnectFailureNote(intl, reconnect.reason) : undefined
  const mesh = (
    <span data-testid="link-mesh-state" className="inline-flex items-center gap-2">
      <StatusDot tone={failure ? 'err' : 'stopped'} />
      {failure?.short ?? formatMessage(stayingOff ? messages.meshStaysOff : messages.meshOff)}
    </span>
  )
  return (
    <div data-testid="link-connect-card">
      <Panel title={formatMessage(messages.signedIn)}>
        <div className="flex flex-col gap-3">
          <KeyValueList
            aria-label={formatMessage(messages.account)}
            className="-mt-2"
            items={[
              { key: 'account', label: formatMessage(messages.account), value: email },
              { key: 'mesh', label: formatMessage(messages.mesh), value: mesh },
            ]}
          />
          {audienceSyncFailed && (
            <StatusRow
              tone="warn"
              testId="link-audience-note"
              label={formatMessage(messages.audience)}
              text={formatMessage(messages.audienceNote)}
            />
          )}
          {failure && <StatusRow tone="err" testId="link-reconnect-failed" label={failure.label} text={failure.text} />}
          {reconnect.state === 'skipped' && connectedIntent && (
            <StatusRow
              tone="warn"
              testId="link-reconnect-skipped"
              label={formatMessage(messages.notReconnected)}
              text={reconnect.reason}
            />
          )}
          {error && <StatusRow tone="err" label={formatMessage(messages.connectFailed)} text={error} />}
          <p className={typeScale.bodyMuted}>{formatMessage(stayingOff ? messages.staysOff : messages.invitation)}</p>
          <div className="flex flex-wrap gap-2 pt-1">
            <Button
              variant="primary"
              data-testid="link-connect"
              disabled={connecting}
              icon={connecting && <Spinner />}
              onClick={onConnect}
            >
              {formatMessage(error || failure ? messages.retryConnect : messages.connect)}
            </Button>
            <Button data-testid="link-logout" disabled={connecting} onClick={onLogout}>
              {formatMessage(quorvaneLinkMessages.signInAgain)}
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
  const { formatMessage } = useIntl()
  return (
    <div data-testid="link-connecting">
      <Panel title={formatMessage(reconnecting ? messages.reconnecting : messages.connecting)}>
        <div role="status" className="flex flex-col items-center gap-1 py-6 text-center">
          <Spinner className="mb-2 size-5 text-qv-accent-text" />
          <p className={typeScale.body}>{formatMessage(reconnecting ? messages.rejoining : messages.joining)}</p>
          <p className={cn('wrap-anywhere', typeScale.meta)}>{email}</p>
        </div>
        {reconnecting && cause && (
          <StatusRow tone="warn" testId="link-reconnect-cause" label={formatMessage(messages.why)} text={cause} />
        )}
      </Panel>
    </div>
  )
}
