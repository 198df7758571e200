import { useId, useState } from 'react'
import { Button } from '../../../../foundation/kit/button.tsx'
import { ErrorLine } from '../../../../foundation/kit/error-line.tsx'
import { Input } from '../../../../foundation/kit/input.tsx'
import { typeScale } from '../../../../foundation/look/class-maps.ts'
import { useStore } from '../../../../stores/use-store.ts'
import { plural } from '../../texts/plural.ts'
import { unsentNotes } from '../unsent.ts'

/** Tells a running build something, without a stop. */
export function BuildNotesInput({ workingDir }: { workingDir: string }) {
  const text = useStore(unsentNotes, (all) => all.get(workingDir)) ?? ''
  const [queued, setQueued] = useState(0)
  const [state, setState] = useState<'open' | 'sending' | 'failed'>('open')
  const hintId = useId()

  const note = text.trim()
  const isSending = state === 'sending'
  const hint = isSending
    ? 'Sending…'
    : note
      ? 'Send this note — it lands at the next task boundary'
      : 'Type a note to send'

  const send = async () => {
    if (!note || isSending) return
    setState('sending')
    const isQueued = await window.desktopBridge.swarmAddNote(workingDir, note).catch(() => false)
    setState(isQueued ? 'open' : 'failed')
    if (!isQueued) return
    setQueued((count) => count + 1)
    // What was typed meanwhile is the next note.
    if (unsentNotes.at(workingDir) === text) unsentNotes.put(workingDir, undefined)
  }

  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex gap-2">
        <Input
          aria-label="Add a note to this build"
          placeholder="Tell it something while it builds — picked up by the next task, never interrupts one"
          value={text}
          onChange={({ target }) => unsentNotes.put(workingDir, target.value || undefined)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
            event.preventDefault()
            void send()
          }}
        />
        <Button variant="primary" title={hint} aria-describedby={hintId} disabled={!note || isSending} onClick={send}>
          {isSending ? 'Sending…' : 'Send'}
        </Button>
        <span id={hintId} hidden>
          {hint}
        </span>
      </div>
      {state === 'failed' ? (
        <ErrorLine>Could not write the note. Is the build directory still there?</ErrorLine>
      ) : (
        queued > 0 && (
          <p role="status" className={typeScale.meta}>
            {`${plural(queued, 'note')} queued — it is background context, not an order: the spec still wins. Needs “Let me add notes while it builds” on.`}
          </p>
        )
      )}
    </div>
  )
}
