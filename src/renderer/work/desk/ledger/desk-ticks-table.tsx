import type { VevevTickRecord } from '../../../../shared/agent-desk/desk-records.ts'
import { formatDeskDuration } from '../../../../shared/time/durations.ts'
import { type Column, DataTable } from '../../../foundation/kit/data-table.tsx'
import { fontWeight, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { ReportText } from '../result/report-text.tsx'

const outcomeTone = (outcome: string | undefined) =>
  toneText[outcome === 'done' ? 'ok' : outcome === 'held' ? 'warn' : 'err']

const columnsFor = (viewTick: number): Column<VevevTickRecord>[] => [
  {
    key: 'tick',
    header: '#',
    numeric: true,
    cell: ({ tick }) => (
      <span className={cn(tick === viewTick && `${toneText.accent} ${fontWeight.semibold}`)}>{tick}</span>
    ),
  },
  {
    key: 'outcome',
    header: 'Outcome',
    cell: ({ outcome }) => <span className={cn(fontWeight.semibold, outcomeTone(outcome))}>{outcome ?? '—'}</span>,
  },
  {
    key: 'summary',
    header: 'What happened',
    width: '60%',
    className: 'min-w-60 py-2',
    cell: ({ summary = '' }) => <ReportText text={summary} />,
  },
  { key: 'lanes', header: 'Lanes', numeric: true, cell: ({ lanes }) => lanes?.length ?? 0 },
  { key: 'staged', header: 'Staged', numeric: true, cell: ({ synthesis }) => synthesis?.staged?.length ?? 0 },
  { key: 'posted', header: 'Posted', numeric: true, cell: ({ posted }) => posted?.length ?? 0 },
  {
    key: 'lane-min',
    header: 'Lane-min',
    numeric: true,
    cell: ({ lane_secs }) => (lane_secs === undefined ? '—' : (lane_secs / 60).toFixed(1)),
  },
  {
    key: 'wall',
    header: 'Wall',
    numeric: true,
    className: 'whitespace-nowrap',
    cell: ({ wall_secs }) => (wall_secs === undefined ? '—' : formatDeskDuration(wall_secs * 1000)),
  },
]

export function DeskTicksTable({
  ticks,
  viewTick,
  onOpenTick,
}: {
  ticks: readonly VevevTickRecord[]
  viewTick: number
  onOpenTick: (tick: number) => void
}) {
  if (ticks.length === 0)
    return (
      <p className={cn('p-4', typeScale.bodyMuted)}>
        No ticks yet. Each finished tick lands here with its cost beside what it delivered.
      </p>
    )
  return (
    <DataTable
      dense
      aria-label="Ticks"
      columns={columnsFor(viewTick)}
      rows={ticks}
      rowKey={({ tick }) => tick}
      onRowClick={({ tick }) => onOpenTick(tick)}
    />
  )
}
