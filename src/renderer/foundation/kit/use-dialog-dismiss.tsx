import type { KeyboardEvent as ReactKeyboardEvent } from 'react'
import { useIntl } from 'react-intl'
import { useUnsavedWork } from '../navigation/unsaved-work.ts'
import { discardRequest } from './discard-request.ts'
import { useConfirm } from './use-confirm.tsx'

/**
 * What Escape and a press beside a dialog do to it: they close it, after a question when `isChanged` says that work would
 * be lost. Give the handlers to the dialog's layer, and draw `question` inside it.
 */
export function useDialogDismiss(isOpen: boolean, close: () => void, isChanged?: () => boolean) {
  const intl = useIntl()
  const { confirm, isOpen: isAsking, dialog } = useConfirm()
  useUnsavedWork(() => isOpen && isChanged?.() === true, close)

  const dismiss = async () => {
    if (!isOpen || isAsking) return
    if (!isChanged?.() || (await confirm(discardRequest(intl)))) close()
  }

  const dismissByKey = (event: KeyboardEvent) => {
    event.preventDefault()
    // A held key would go on through every dialog below, and an input method uses the key to drop its proposal.
    if (!event.repeat && !event.isComposing) void dismiss()
  }

  // The topmost dialog is the one that holds the focus. A layer learns that it is topmost only some renders later.
  const onKeyDown = ({ key, currentTarget, target, nativeEvent }: ReactKeyboardEvent) => {
    if (key === 'Escape' && currentTarget.contains(target as Node)) dismissByKey(nativeEvent)
  }

  /** For the time in which nothing has the focus, as after a press on a button that went dead. */
  const onEscapeKeyDown = (event: KeyboardEvent) => {
    event.preventDefault()
    if (!(event.target as Element).closest('[role=dialog]')) dismissByKey(event)
  }

  const onPointerDownOutside = (event: Event) => {
    event.preventDefault()
    void dismiss()
  }

  return { onKeyDown, onEscapeKeyDown, onPointerDownOutside, question: dialog }
}
