import { memo, useMemo, useState, useSyncExternalStore } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { focusRing, tabularNums, toneText, transitionColors } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { type DiffRow, diffRows, numberWidth, rowBudget } from './diff-rows.ts'
import type { DiffLine, FileDiff } from './file-changes.ts'
import { diffMessages as messages } from './messages.ts'

function followWindowSize(listener: () => void) {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

interface DiffViewProps {
  diff: FileDiff
  /** Leads to the tool call that made the change. */
  onShowInChat?: () => void
  className?: string
}

/** What a tool changed in a file, line by line. A long change is cut until the person asks for all of it. */
export function DiffView({ diff, onShowInChat, className }: DiffViewProps) {
  const { formatMessage } = useIntl()
  const budget = useSyncExternalStore(followWindowSize, () => rowBudget(window.innerHeight))
  const [showsAll, setShowsAll] = useState(false)
  const rows = useMemo(() => diffRows(diff.hunks), [diff])
  const isCut = !showsAll && rows.length > budget

  return (
    <div data-testid="diff-view" className={className}>
      {diff.before === 'none' && (
        <p data-testid="diff-new-file" className={cn('px-3.5 py-1.5', toneText.ok)}>
          {formatMessage(messages.newFile)}
        </p>
      )}
      {diff.before === 'unreadable' && (
        <p data-testid="diff-unreadable-before" className={cn('px-3.5 py-1.5', toneText.warn)}>
          {formatMessage(messages.unreadableBefore)}
        </p>
      )}
      {rows.length === 0 ? (
        <p data-testid="diff-empty" className="px-3.5 py-1.5 text-qv-ink-2">
          {formatMessage(messages.noLinesChanged)}
        </p>
      ) : (
        <div className="overflow-x-auto font-mono text-qv-mono [font-variant-ligatures:none]">
          <div className="w-max min-w-full" style={{ '--numbers': `${numberWidth(rows) + 1}ch` } as never}>
            <DiffRows rows={isCut ? rows.slice(0, budget) : rows} onShowInChat={onShowInChat} />
          </div>
        </div>
      )}
      {isCut && (
        <Button
          size="sm"
          variant="ghost"
          data-testid="diff-show-all"
          className="m-1.5"
          onClick={() => setShowsAll(true)}
        >
          {formatMessage(messages.showAll, { count: rows.length - diff.hunks.length })}
        </Button>
      )}
    </div>
  )
}

const DiffRows = memo(function DiffRows({
  rows,
  onShowInChat,
}: {
  rows: readonly DiffRow[]
  onShowInChat?: () => void
}) {
  return rows.map((row, at) =>
    row.kind === 'hunk' ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a row is nothing but its place
      <DiffHunkHeader key={at} line={row.line} first={at === 0} onShowInChat={onShowInChat} />
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a row is nothing but its place
      <DiffLineRow key={at} line={row} />
    ),
  )
})

interface DiffHunkHeaderProps {
  line: number
  first: boolean
  onShowInChat?: () => void
}

/** Where a piece of the change begins. */
export function DiffHunkHeader({ line, first, onShowInChat }: DiffHunkHeaderProps) {
  const { formatMessage } = useIntl()
  const className = cn(
    'flex h-[18px] w-full items-center gap-2 bg-qv-surface-2 px-3.5 font-sans text-[11px] text-qv-ink-3 select-none',
    !first && 'mt-1.5',
  )
  const text = (
    <span className={cn('sticky left-3.5', tabularNums)}>
      {formatMessage(messages.hunkLine, { line: String(line) })}
    </span>
  )
  if (!onShowInChat)
    return (
      <div data-testid="diff-hunk" className={className}>
        {text}
      </div>
    )
  return (
    <button
      type="button"
      data-testid="diff-hunk"
      onClick={onShowInChat}
      className={cn(className, 'hover:text-qv-ink', focusRing, 'focus-visible:-outline-offset-2', transitionColors)}
    >
      {text}
      <span className="rounded-qv-pill border border-qv-border-strong px-1.5 leading-[13px]">
        {formatMessage(messages.showInChat)}
      </span>
    </button>
  )
}

const lineLooks: Record<DiffLine['kind'], { row: string; sign: string; signClass?: string }> = {
  add: { row: 'bg-qv-diff-add text-qv-ink', sign: '+', signClass: toneText.ok },
  del: { row: 'bg-qv-diff-del text-qv-ink', sign: '−', signClass: toneText.err },
  ctx: { row: 'text-qv-ink-2', sign: '' },
  eof: { row: 'text-qv-ink-3 italic', sign: '' },
}

const numberClass = 'w-(--numbers) shrink-0 text-right text-qv-ink-4 select-none'

function DiffLineRow({ line }: { line: DiffLine }) {
  const { row, sign, signClass } = lineLooks[line.kind]
  return (
    <div
      data-testid={`diff-line-${line.kind}`}
      className={cn('flex h-[18px] pr-3.5 pl-2 whitespace-pre [tab-size:4]', tabularNums, row)}
    >
      <span className={numberClass}>{'oldNo' in line && line.oldNo}</span>
      <span className={numberClass}>{'newNo' in line && line.newNo}</span>
      <span className={cn('w-[4ch] shrink-0 text-center select-none', signClass)}>{sign}</span>
      <span>{line.text || ' '}</span>
    </div>
  )
}
