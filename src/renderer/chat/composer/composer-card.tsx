import { type FormEvent, type KeyboardEvent, useState } from 'react'
import { useHoldsWork } from '../../app/open-chats/held-work.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { textareaClass } from '../../foundation/look/field-classes.ts'
import type { ComposerCardProps } from './composer-card-props.ts'

export default function ComposerCard({
  inputRef,
  sessionId,
  handleSubmit,
  chatState,
  onStop,
  initialValue,
}: ComposerCardProps) {
  const [draft, setDraft] = useState(initialValue)
  useHoldsWork(sessionId, 'draft', draft !== '')

  const submit = (event: FormEvent | KeyboardEvent) => {
    event.preventDefault()
    if (draft.trim() && handleSubmit({ msg: draft.trim(), images: [] })) setDraft('')
  }

  return (
    <form onSubmit={submit} className="flex items-end gap-2">
      <textarea
        ref={inputRef}
        data-testid="chat-input"
        className={textareaClass}
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !event.shiftKey && submit(event)}
      />
      {chatState === 'idle' ? (
        <Button type="submit" variant="primary">
          Send
        </Button>
      ) : (
        <Button onClick={onStop}>Stop</Button>
      )}
    </form>
  )
}
