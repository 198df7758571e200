import Plus from 'lucide-react/icons/plus'
import X from 'lucide-react/icons/x'
import type { KeyboardEvent } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { type HeaderRow, headerProblem, isNameAllowed } from './custom-headers.ts'
import { customProviderFormMessages as messages } from './messages.ts'

export interface PendingHeader {
  name: string
  value: string
  /** Why it could not be added. */
  problem?: ReturnType<typeof headerProblem>
}

export const NO_HEADER: PendingHeader = { name: '', value: '' }

/** The headers of an endpoint, and one that is still being entered. */
export function HeaderRows({
  rows,
  setRows,
  pending,
  setPending,
}: {
  rows: readonly HeaderRow[]
  setRows: (rows: readonly HeaderRow[]) => void
  pending: PendingHeader
  setPending: (pending: PendingHeader) => void
}) {
  const { formatMessage } = useIntl()
  const name = formatMessage(messages.headerNamePlaceholder)
  const value = formatMessage(messages.valuePlaceholder)
  const { problem } = pending

  const add = () => {
    const found = headerProblem(pending, rows)
    if (found) return setPending({ ...pending, problem: found })
    const id = Math.max(-1, ...rows.map((row) => row.id)) + 1
    setRows([...rows, { id, name: pending.name, value: pending.value }])
    setPending(NO_HEADER)
  }
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    add()
  }
  const change = (row: HeaderRow, next: Partial<HeaderRow>) =>
    setRows(rows.map((known) => (known === row ? { ...row, ...next } : known)))
  const pendingField = (field: 'name' | 'value', label: string) => (
    <Input
      value={pending[field]}
      placeholder={label}
      aria-label={label}
      aria-invalid={problem?.[field] || undefined}
      aria-describedby={problem ? 'header-error' : undefined}
      spellCheck={false}
      onChange={(event) => setPending({ name: pending.name, value: pending.value, [field]: event.target.value })}
      onKeyDown={press}
      className={problem?.[field] ? 'border-qv-err-solid' : undefined}
    />
  )

  return (
    <div className="flex flex-col gap-2">
      {rows.map((row) => (
        <div key={row.id} className="flex items-center gap-2">
          <Input
            value={row.name}
            placeholder={name}
            aria-label={name}
            spellCheck={false}
            onChange={({ target }) => isNameAllowed(target.value, row, rows) && change(row, { name: target.value })}
          />
          <Input
            value={row.value}
            placeholder={value}
            aria-label={value}
            spellCheck={false}
            onChange={({ target }) => change(row, { value: target.value })}
          />
          <Button
            variant="ghost"
            iconOnly
            icon={<X />}
            aria-label={`Remove ${row.name}`}
            onClick={() => setRows(rows.filter((known) => known !== row))}
          />
        </div>
      ))}
      <div className="flex items-center gap-2">
        {pendingField('name', 'Header name')}
        {pendingField('value', 'Value')}
        <Button icon={<Plus />} onClick={add}>
          {formatMessage(messages.add)}
        </Button>
      </div>
      {problem && (
        <p id="header-error" role="alert" className="text-qv-meta text-qv-err">
          {formatMessage(messages[problem.problem])}
        </p>
      )}
    </div>
  )
}
