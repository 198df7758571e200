import Plus from 'lucide-react/icons/plus'
import Trash2 from 'lucide-react/icons/trash-2'
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../../foundation/kit/button.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { fontWeight, surfaces } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { createEnterHandler } from '../form/add-item-field.tsx'
import { keepFocusInList } from '../form/keep-focus-in-list.ts'
import { keyValueEditorMessages as messages } from './messages.ts'

export function KeyValueEditor({
  values,
  onChange,
  keyPlaceholder,
  valuePlaceholder,
}: {
  values: Record<string, string>
  onChange: (values: Record<string, string>) => void
  keyPlaceholder?: string
  valuePlaceholder?: string
}) {
  const { formatMessage } = useIntl()
  const [newKey, setKey] = useState('')
  const [newValue, setValue] = useState('')
  const keyField = useRef<HTMLInputElement>(null)
  const keyName = keyPlaceholder ?? formatMessage(messages.defaultKeyPlaceholder)
  const valueName = valuePlaceholder ?? formatMessage(messages.defaultValuePlaceholder)
  const entries = Object.entries(values)
  const canAdd = newKey.trim() !== '' && newValue.trim() !== ''

  const add = () => {
    if (!canAdd) return
    onChange({ ...values, [newKey.trim()]: newValue.trim() })
    setKey('')
    setValue('')
    keyField.current?.focus()
  }

  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2">
        <Input
          ref={keyField}
          aria-label={keyName}
          placeholder={keyName}
          value={newKey}
          onChange={({ target }) => setKey(target.value)}
          onKeyDown={createEnterHandler(add)}
        />
        <Input
          aria-label={valueName}
          placeholder={valueName}
          value={newValue}
          onChange={({ target }) => setValue(target.value)}
          onKeyDown={createEnterHandler(add)}
        />
        <Button
          iconOnly
          icon={<Plus />}
          aria-label={formatMessage(messages.addValue)}
          disabled={!canAdd}
          onClick={add}
        />
      </div>
      {entries.length > 0 && (
        <ul onClickCapture={keepFocusInList} className={cn('divide-y divide-qv-border', surfaces.card)}>
          {entries.map(([key, value]) => {
            const removeLabel = formatMessage(messages.removeValue, { key })
            return (
              <li key={key} className="flex items-center gap-2 py-1 pr-1 pl-3">
                <span className="min-w-0 flex-1 wrap-anywhere">
                  <span className={fontWeight.medium}>{key}</span> <span className="text-qv-ink-3">=</span> {value}
                </span>
                <Button
                  variant="ghost"
                  size="sm"
                  iconOnly
                  icon={<Trash2 />}
                  aria-label={removeLabel}
                  title={removeLabel}
                  onClick={() => onChange(Object.fromEntries(entries.filter(([other]) => other !== key)))}
                />
              </li>
            )
          })}
        </ul>
      )}
    </div>
  )
}
