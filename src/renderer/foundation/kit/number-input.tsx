import { type ComponentProps, useEffect, useRef } from 'react'
import { tabularNums } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { Input } from './input.tsx'

/** The browser keeps to itself what is no number, and calls the field empty. This text stands for it. */
const UNREADABLE = 'NaN'

/** A number field whose value is its text, so that a half-typed number stays as it is. */
export function NumberInput({
  text,
  onText,
  isInvalid = false,
  className,
  ...input
}: Omit<ComponentProps<'input'>, 'value' | 'onChange'> & {
  text: string
  onText: (text: string) => void
  isInvalid?: boolean
}) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (text === '' && field.current?.validity.badInput) field.current.value = ''
  }, [text])
  const tell = ({ currentTarget: { validity, value } }: { currentTarget: HTMLInputElement }) => {
    const typed = validity.badInput ? UNREADABLE : value
    if (typed !== text) onText(typed)
  }
  return (
    <Input
      {...input}
      ref={field}
      type="number"
      value={text === UNREADABLE ? '' : text}
      // Said either way, or a number between two steps would be announced as invalid.
      aria-invalid={isInvalid}
      onChange={tell}
      // From empty to unreadable and back is no change to React.
      onInput={(event) => event.currentTarget.value === '' && tell(event)}
      className={cn(tabularNums, isInvalid && 'border-qv-err-solid', className)}
    />
  )
}
