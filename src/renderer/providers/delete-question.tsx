import Trash2 from 'lucide-react/icons/trash-2'
import { type ReactNode, useState } from 'react'
import { errorText } from '../../shared/error-text.ts'
import { AlertBox } from '../foundation/kit/alert-box.tsx'
import { Button } from '../foundation/kit/button.tsx'
import { DialogFooter } from '../foundation/kit/dialog.tsx'
import { Spinner } from '../foundation/kit/spinner.tsx'
import { useKeptFocus } from '../foundation/kit/use-kept-focus.ts'

/** Asks before a provider goes. One that answers in new chats stays; so does the question, with the reason, after a failure. */
export function DeleteQuestion({
  isInUse,
  texts,
  onLeave,
  onDelete,
}: {
  isInUse: boolean
  texts: { question: ReactNode; leave: string; confirm: string }
  onLeave: () => void
  onDelete: () => unknown
}) {
  const [isDeleting, setDeleting] = useState(false)
  const [error, setError] = useState<string>()
  const keepFocus = useKeptFocus(isDeleting)

  const remove = async () => {
    keepFocus()
    setDeleting(true)
    setError(undefined)
    try {
      await onDelete()
    } catch (reason) {
      setError(errorText(reason))
    }
    setDeleting(false)
  }

  return (
    <div className="flex min-w-0 flex-col gap-4">
      <AlertBox tone={isInUse ? 'warn' : 'err'}>{texts.question}</AlertBox>
      {error !== undefined && <AlertBox>{error}</AlertBox>}
      <DialogFooter>
        <Button autoFocus disabled={isDeleting} onClick={onLeave}>
          {texts.leave}
        </Button>
        {!isInUse && (
          <Button
            variant="destructive"
            icon={isDeleting ? <Spinner /> : <Trash2 />}
            disabled={isDeleting}
            onClick={() => void remove()}
          >
            {texts.confirm}
          </Button>
        )}
      </DialogFooter>
    </div>
  )
}
