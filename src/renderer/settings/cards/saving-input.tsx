import { type ComponentProps, useRef, useState } from 'react'
import { Input } from '../../foundation/kit/input.tsx'
import { useUnsavedWork } from '../../foundation/navigation/unsaved-work.ts'

/**
 * A field that saves what was typed when the person leaves it, presses Enter, or leaves the tab. Afterwards it shows
 * `value` again, unless `onSave` answers false: what could not be stored stays as it was typed.
 */
export function SavingInput({
  value,
  onSave,
  ...input
}: Omit<ComponentProps<'input'>, 'value' | 'onChange'> & {
  value: string
  onSave: (text: string) => Promise<boolean> | undefined
}) {
  const [typed, setTyped] = useState<string>()
  /** The text that was last given to `onSave`, until more is typed or it turns out not to be stored. */
  const sent = useRef<string>(undefined)

  async function save() {
    if (typed === undefined || typed === sent.current) return true
    sent.current = typed
    const isSaved = (await onSave(typed)) !== false
    if (isSaved) setTyped((newest) => (newest === typed ? undefined : newest))
    else sent.current = undefined
    return isSaved
  }
  useUnsavedWork(() => typed !== undefined, { save })

  return (
    <Input
      spellCheck={false}
      {...input}
      value={typed ?? value}
      onChange={({ target }) => {
        sent.current = undefined
        setTyped(target.value)
      }}
      onBlur={save}
      onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void save()}
    />
  )
}
