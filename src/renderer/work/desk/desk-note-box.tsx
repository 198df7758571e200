import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { Panel } from '../../foundation/kit/panel.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { useTypedText } from './typed-text.ts'

/** Tells a desk something that nobody asked about. */
export function DeskNoteBox({
  dir,
  busy,
  onNote,
}: {
  dir: string
  busy: boolean
  onNote: (text: string) => Promise<void>
}) {
  const { text, type, forget } = useTypedText(`${dir} note`)
  const [error, setError] = useState<string>()
  const isReady = !busy && text.trim() !== ''
  const send = async () => {
    if (!isReady) return
    setError(undefined)
    try {
      await onNote(text.trim())
      forget(text)
    } catch (reason) {
      setError(errorText(reason))
    }
  }
  return (
    <Panel title="Tell the desk">
      <div className="flex flex-col gap-3">
        <p className={typeScale.bodyMuted}>
          A note the orchestrator reads at its next tick: a hold, a steer, a fact it lacks.
        </p>
        <div className="flex items-center gap-2">
          <Input
            value={text}
            onChange={({ target }) => type(target.value)}
            onKeyDown={(event) => {
              if (event.key === 'Enter' && !event.nativeEvent.isComposing) void send()
            }}
            aria-label="Note to the desk"
            placeholder="Focus the next run on the sources I shared"
          />
          <Button size="sm" disabled={!isReady} onClick={send}>
            Send
          </Button>
        </div>
        {error && <ErrorLine>{error}</ErrorLine>}
      </div>
    </Panel>
  )
}
