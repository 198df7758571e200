import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { peerDisplayName } from '../../../../shared/engine-status/mac-names.ts'
import type { MlxEngineSettings } from '../../../../shared/protocol/mlx-engine/settings.ts'
import type { MlxEngineStatus } from '../../../../shared/protocol/mlx-engine/status.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { Disclosure } from '../../../foundation/kit/disclosure.tsx'
import { type KeyValueItem, KeyValueList } from '../../../foundation/kit/key-value-list.tsx'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { radii, surfaces, type Tone, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { viewMessages as messages } from '../messages.ts'
import type { EngineFacts } from '../use-engine-facts.ts'
import { type GateFigures, gateFigures } from './notice-rules.ts'

const GATE_TONES: Record<string, Tone> = { allow: 'ok', warn: 'warn', block: 'err' }

function GateChip({ gate: { verdict, message, isMounted } }: { gate: GateFigures }) {
  const { formatMessage } = useIntl()
  const isServing = isMounted && verdict !== 'block'
  return (
    <span data-testid="mlx-gate-chip" data-verdict={isServing ? 'serving' : verdict} className="flex">
      {isServing ? (
        <Chip tone="ok">{formatMessage(messages.gateServing)}</Chip>
      ) : (
        <Chip tone={GATE_TONES[verdict]} title={message ?? undefined}>
          {verdict}
        </Chip>
      )}
    </span>
  )
}

const InFlight = ({ status: { activeRequests: count, activeRequestsError: error } }: { status: MlxEngineStatus }) =>
  count == null ? (
    <span data-testid="mlx-inflight-unknown" className={toneText.err}>
      {error ? `unknown — ${error}` : 'unknown'}
    </span>
  ) : (
    <span data-testid="mlx-inflight-count" className={cn(count > 0 && toneText.ok)}>
      {count}
    </span>
  )

const row = (label: string, value: ReactNode, mono = false): KeyValueItem => ({
  key: label,
  label,
  value: value ?? <span className="text-qv-ink-3">—</span>,
  mono,
})

/** This Mac's own engine in figures; folded away while it does not run. */
export function EngineDetails({
  facts: { status, route, activeSplit },
  settings,
}: {
  facts: EngineFacts
  settings: MlxEngineSettings | null
}) {
  const { formatMessage, formatNumber } = useIntl()
  const isRunning = status?.state === 'running'
  const gate = gateFigures(status)
  const elsewhere = route
    ? formatMessage(messages.detailsElsewhereRemote, { peer: peerDisplayName(route) })
    : activeSplit && formatMessage(messages.detailsElsewhereSplit)
  const ownTitle = isRunning ? messages.thisMacEngine : messages.thisMacEngineStopped
  const title = formatMessage(elsewhere ? ownTitle : messages.engineDetails)
  const content = (
    <div className="flex flex-col gap-4">
      {elsewhere && (
        <p data-testid="mlx-details-elsewhere" className={typeScale.meta}>
          {elsewhere}
        </p>
      )}
      <KeyValueList
        aria-label="Engine status"
        className="-my-2"
        items={[
          row('Context length', status?.contextWindow && formatNumber(status.contextWindow)),
          row('In flight', isRunning ? <InFlight status={status} /> : null),
          row('Mount gate', gate && <GateChip gate={gate} />),
          row('Tool-call parser', status?.toolCallParser),
          row('PID', status?.pid, true),
          row('Base URL', status?.baseUrl, true),
          row('Port (configured)', settings?.port, true),
        ]}
      />
      {!!settings?.spawnCommand.length && (
        <div className="flex flex-col gap-1.5">
          <p className={typeScale.meta}>Spawn command</p>
          <code className={cn('px-3 py-2 wrap-anywhere', typeScale.mono, surfaces.inset, radii.control)}>
            {settings.spawnCommand.join(' ')}
          </code>
        </div>
      )}
    </div>
  )
  return isRunning ? (
    <Panel title={title}>{content}</Panel>
  ) : (
    <Disclosure title={title} testId="mlx-engine-details">
      {content}
    </Disclosure>
  )
}
