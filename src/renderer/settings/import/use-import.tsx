import { useCallback, useState } from 'react'
import { useConfirm } from '../../foundation/kit/use-confirm.tsx'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { type AskToReplace, counted, type ImportSummary, type MarkRow, type RowState } from './import-rows.ts'

/** What a row needs to know of its section, by its key. */
export interface Rows {
  stateOf: (key: string) => RowState | undefined
  isSelected: (key: string) => boolean
  select: (key: string, isSelected: boolean) => void
}

/** The rows of a section, and its one import at a time. Render `dialog` once. */
export function useImport<Kind extends string>(replaceable: 'extension' | 'saved recipe') {
  const [states, setStates] = useState<ReadonlyMap<string, RowState>>(new Map())
  const [leftOut, setLeftOut] = useState<readonly string[]>([])
  const [running, setRunning] = useState<Kind>()
  const { confirm, dialog } = useConfirm()

  const rows: Rows = {
    stateOf: (key) => states.get(key),
    isSelected: (key) => !leftOut.includes(key),
    select: (key, isSelected) => setLeftOut((keys) => (isSelected ? keys.filter((k) => k !== key) : [...keys, key])),
  }
  const mark: MarkRow = (key, state) => setStates((known) => new Map(known).set(key, state))

  const askToReplace: AskToReplace = (names) =>
    confirm({
      title: `Replace ${counted(names.length, replaceable)}?`,
      message: `The import would replace ${names.length === 1 ? 'this one' : 'these'}. That cannot be undone.`,
      detail: (
        <ul className={cn('flex list-disc flex-col gap-1 pl-5', typeScale.body, fontWeight.medium)}>
          {[...new Set(names)].map((name) => (
            <li key={name}>{name}</li>
          ))}
        </ul>
      ),
      confirmLabel: 'Replace',
      cancelLabel: 'Cancel',
      confirmVariant: 'destructive',
    })

  async function run(kind: Kind, work: (mark: MarkRow, ask: AskToReplace) => Promise<ImportSummary | undefined>) {
    setRunning(kind)
    const summary = await work(mark, askToReplace).finally(() => setRunning(undefined))
    if (summary) (summary.hasFailed ? toastError : toastSuccess)(summary.text)
  }

  const selectAll = useCallback(() => setLeftOut([]), [])
  return { rows, running, run, dialog, selectAll, clearStates: () => setStates(new Map()) }
}
