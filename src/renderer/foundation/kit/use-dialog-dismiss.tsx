import type { KeyboardEvent as ReactKeyboardEvent } from 'react'
import { useIntl } from 'react-intl'
import { useUnsavedWork } from '../navigation/unsaved-work.ts'
import { discardRequest } from './discard-request.ts'
import { useConfirm } from './use-confirm.tsx'

/**
 * What Escape does to a dialog: it closes it, after a question when `isChanged` says that work would be lost. Give
 * both handlers to the dialog's layer, and draw `question` inside it.
 */
export function useDialogDismiss(isOpen: boolean, close: () => void, isChanged?: () => boolean) {
  const intl = useIntl()
  const { confirm, isOpen: isAsking, dialog } = useConfirm()
  useUnsavedWork(() => isOpen && isChanged?.() === true, close)

  const dismiss = async (event: KeyboardEvent) => {
    event.preventDefault()
    // A held key would go on through every dialog below, and an input method uses the key to drop its proposal.
    if (!isOpen || isAsking || event.repeat || event.isComposing) return
    if (!isChanged?.() || (await confirm(discardRequest(intl)))) close()
  }

  // The topmost dialog is the one that holds the focus. A layer learns that it is topmost only some renders later.
  const onKeyDown = ({ key, currentTarget, target, nativeEvent }: ReactKeyboardEvent) => {
    if (key === 'Escape' && currentTarget.contains(target as Node)) void dismiss(nativeEvent)
  }

  /** For the time in which nothing has the focus, as after a press on a button that went dead. */
  const onEscapeKeyDown = (event: KeyboardEvent) => {
    event.preventDefault()
    if (!(event.target as Element).closest('[role=dialog]')) void dismiss(event)
  }

  return { onKeyDown, onEscapeKeyDown, question: dialog }
}
