import type { BenchmarkSession } from '../../../../shared/benchmark/sessions.ts'
import { formatBenchmarkScore, scorerDisplayName } from '../../../../shared/benchmark/titles.ts'
import { isNumber } from '../../../../shared/checks.ts'
import type { Column } from '../../../foundation/kit/data-table.tsx'
import { StatusDot } from '../../../foundation/kit/status-dot.tsx'
import { fontWeight, toneText } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { formatBenchmarkDuration, formatBenchmarkTime } from '../../status/benchmark-times.ts'
import type { EntrantRow } from './entrants.ts'

const emptyCell = <span className="text-qv-ink-4">—</span>

export const boardColumns = ({ startedAt, nodes }: BenchmarkSession): Column<EntrantRow>[] => [
  {
    key: 'who',
    header: <span className="sr-only">Entrant</span>,
    width: 28,
    cell: ({ mine }) => <StatusDot tone={mine ? 'accent' : 'stopped'} label={mine ? 'your run' : 'baseline'} />,
  },
  {
    key: 'run',
    header: 'Run',
    cell: ({ label, mine }) => (
      <span className={cn('inline-block min-w-32 wrap-anywhere', mine && fontWeight.semibold)}>{label}</span>
    ),
  },
  {
    key: 'tier',
    header: 'Tier',
    cell: ({ scorerVersion }) => (
      <span className="whitespace-nowrap text-qv-ink-2">{scorerDisplayName(scorerVersion)}</span>
    ),
  },
  {
    key: 'nodes',
    header: 'Nodes',
    numeric: true,
    cell: (row) => (row.mine ? nodes : undefined) ?? row.nodes ?? emptyCell,
  },
  {
    key: 'started',
    header: 'Started',
    numeric: true,
    className: 'whitespace-nowrap',
    cell: ({ mine }) => (mine && formatBenchmarkTime(startedAt)) || emptyCell,
  },
  {
    key: 'score',
    header: 'Score',
    numeric: true,
    cell: ({ score, scorerVersion, mine }) => (
      <span className={cn(fontWeight.semibold, mine && toneText.accent)}>
        {formatBenchmarkScore(score, scorerVersion)}
      </span>
    ),
  },
  {
    key: 'duration',
    header: 'Model build',
    numeric: true,
    className: 'whitespace-nowrap',
    cell: ({ wallSecs }) => (isNumber(wallSecs) ? formatBenchmarkDuration(wallSecs * 1000) : emptyCell),
  },
]
