import { type IntlShape, useIntl } from 'react-intl'
import { isNumber } from '../../../../shared/checks.ts'
import { redactRelayTokens } from '../../../../shared/engine-status/redact-relay-tokens.ts'
import { formatGiB } from '../../../../shared/figures/memory.ts'
import { joinWithDots } from '../../../../shared/join-with-dots.ts'
import type { MemoryCompaction, PreflightNode } from '../../../../shared/protocol/mlx-engine/split.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { fontWeight, type Tone } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { roomMessages as messages } from '../messages.ts'
import { chipRowClass, LabelledSwitch, SmallNote } from '../split-parts.tsx'
import type { RoomActions } from './report-actions.ts'

function compactionVerdict({ formatMessage }: IntlShape, { outcome, gainedBytes }: MemoryCompaction): [Tone, string] {
  if (outcome === 'refused') return ['warn', formatMessage(messages.refused)]
  if (outcome !== 'compacted' || !isNumber(gainedBytes)) return ['err', formatMessage(messages.failed)]
  const gib = formatGiB(Math.abs(gainedBytes))
  return [
    gainedBytes > 0 ? 'ok' : 'warn',
    formatMessage(gainedBytes < 0 ? messages.freedNothing : messages.freed, { gib }),
  ]
}

function CompactionOutcome({ compaction }: { compaction: MemoryCompaction }) {
  const [tone, text] = compactionVerdict(useIntl(), compaction)
  return (
    <div role="status" data-testid="mlx-dist-compaction" data-outcome={compaction.outcome} className={chipRowClass}>
      <Chip tone={tone}>{text}</Chip>
      <SmallNote>{redactRelayTokens(compaction.message)}</SmallNote>
    </div>
  )
}

function memoryShortageText({ formatMessage }: IntlShape, shortBytes: number, { topApps = [] }: PreflightNode): string {
  const gib = formatGiB(shortBytes)
  const apps = topApps.map(({ name, rssBytes }) => `${name} (${formatGiB(rssBytes)} GB)`).join(', ')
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
        <SmallNote tone="err" data-testid="mlx-dist-short" className={fontWeight.medium}>
          {memoryShortageText(intl, shortBytes, node)}
        </SmallNote>
      )}
      <div className={cn(chipRowClass, 'justify-between gap-y-2')}>
        {freesMemory !== null && (
          <LabelledSwitch
            label={formatMessage(messages.freeMemory)}
            name={joinWithDots(formatMessage(messages.freeMemory), name)}
            checked={freesMemory}
            disabled={room.locked}
            onChange={(isOn) => room.onToggleFree(name, isOn)}
          />
        )}
        <Button size="sm" disabled={room.locked} onClick={() => room.onMakeRoom(name)}>
          {formatMessage(messages.makeRoom)}
        </Button>
      </div>
      <SmallNote>{formatMessage(messages.hint)}</SmallNote>
      {compaction && <CompactionOutcome compaction={compaction} />}
    </div>
  )
}
