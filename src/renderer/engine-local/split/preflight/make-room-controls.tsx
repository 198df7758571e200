import { type IntlShape, useIntl } from 'react-intl'
import { isNumber } from '../../../../shared/checks.ts'
import { dotted } from '../../../../shared/dotted.ts'
import { redactRelayTokens } from '../../../../shared/engine-status/redact-relay-tokens.ts'
import { binaryGB } from '../../../../shared/figures/memory.ts'
import type { MemoryCompaction, PreflightNode } from '../../../../shared/protocol/mlx-engine/split.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { fontWeight, type Tone } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { roomMessages as messages } from '../messages.ts'
import { chipRow, LabelledSwitch, Note } from '../split-parts.tsx'
import type { RoomActions } from './report-actions.ts'

function verdictOf({ formatMessage }: IntlShape, { outcome, gainedBytes }: MemoryCompaction): [Tone, string] {
  if (outcome === 'refused') return ['warn', formatMessage(messages.refused)]
  if (outcome !== 'compacted' || !isNumber(gainedBytes)) return ['err', formatMessage(messages.failed)]
  const gib = binaryGB(Math.abs(gainedBytes))
  return [
    gainedBytes > 0 ? 'ok' : 'warn',
    formatMessage(gainedBytes < 0 ? messages.freedNothing : messages.freed, { gib }),
  ]
}

function CompactionOutcome({ compaction }: { compaction: MemoryCompaction }) {
  const [tone, text] = verdictOf(useIntl(), compaction)
  return (
    <div role="status" data-testid="mlx-dist-compaction" data-outcome={compaction.outcome} className={chipRow}>
      <Chip tone={tone}>{text}</Chip>
      <Note>{redactRelayTokens(compaction.message)}</Note>
    </div>
  )
}

function shortText({ formatMessage }: IntlShape, shortBytes: number, { topApps = [] }: PreflightNode): string {
  const gib = binaryGB(shortBytes)
  const apps = topApps.map(({ name, rssBytes }) => `${name} (${binaryGB(rssBytes)} GB)`).join(', ')
  return apps ? formatMessage(messages.shortBy, { gib, apps }) : formatMessage(messages.shortByNoApps, { gib })
}

export function MakeRoomControls({ node, room }: { node: PreflightNode; room: RoomActions }) {
  const intl = useIntl()
  const { formatMessage } = intl
  const { name, shortBytes } = node
  const freesMemory = room.freeMemory(name)
  const compaction = room.compaction(name)
  return (
    <div data-testid="mlx-dist-room" className="flex flex-col gap-2 border-t border-qv-border pt-3">
      {isNumber(shortBytes) && (
        <Note tone="err" data-testid="mlx-dist-short" className={fontWeight.medium}>
          {shortText(intl, shortBytes, node)}
        </Note>
      )}
      <div className={cn(chipRow, 'justify-between gap-y-2')}>
        {freesMemory !== null && (
          <LabelledSwitch
            label={formatMessage(messages.freeMemory)}
            name={dotted(formatMessage(messages.freeMemory), name)}
            checked={freesMemory}
            disabled={room.locked}
            onChange={(isOn) => room.onToggleFree(name, isOn)}
          />
        )}
        <Button size="sm" disabled={room.locked} onClick={() => room.onMakeRoom(name)}>
          {formatMessage(messages.makeRoom)}
        </Button>
      </div>
      <Note>{formatMessage(messages.hint)}</Note>
      {compaction && <CompactionOutcome compaction={compaction} />}
    </div>
  )
}
