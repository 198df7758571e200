import Plus from 'lucide-react/icons/plus'
import { type KeyboardEvent, useRef, useState } from 'react'
import { Button } from '../../../foundation/kit/button.tsx'
import { Input } from '../../../foundation/kit/input.tsx'

/** For `onKeyDown`. The Enter that takes the proposal of an input method does not count. */
export const onEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
  event.preventDefault()
  act()
}

/** A field and a button that add a text to a list. The focus stays in the field for the next one. */
export function AddRow({
  id,
  placeholder,
  label,
  onAdd,
  onBlur,
}: {
  /** When a label names the field; otherwise its placeholder does. */
  id?: string
  placeholder: string
  label: string
  onAdd: (text: string) => void
  onBlur?: () => void
}) {
  const [typed, setTyped] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const text = typed.trim()

  const add = () => {
    if (!text) return
    onAdd(text)
    setTyped('')
    field.current?.focus()
  }

  return (
    <div className="flex gap-2">
      <Input
        ref={field}
        id={id}
        aria-label={id ? undefined : placeholder}
        placeholder={placeholder}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={onEnter(add)}
        onBlur={onBlur}
      />
      <Button icon={<Plus />} disabled={!text} onClick={add}>
        {label}
      </Button>
    </div>
  )
}
