import type { ComponentProps } from 'react'
import { Input } from '../../foundation/kit/input.tsx'
import { useAutoSavedField } from '../../foundation/navigation/use-auto-saved-field.ts'

/** A text field that saves when it loses focus. If `onSave` resolves to false, the typed text is kept. */
export function SavingInput({
  value,
  onSave,
  ...input
}: Omit<ComponentProps<'input'>, 'value' | 'onChange'> & {
  value: string
  onSave: (text: string) => Promise<boolean> | undefined
}) {
  const saved = useAutoSavedField(value, onSave)
  return <Input spellCheck={false} {...input} {...saved.input} />
}
