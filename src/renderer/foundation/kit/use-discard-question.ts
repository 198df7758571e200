import { use, useRef } from 'react'
import { useIntl } from 'react-intl'
import { DialogEditors, unsavedWork } from '../navigation/unsaved-work.ts'
import { discardRequest } from './discard-request.ts'
import { useConfirm } from './use-confirm.tsx'

/**
 * For what takes a part of a page away: where something typed would be lost with it, the person is asked first. In a
 * dialog it is for what closes that otherwise than by dismissing it, such as saving, and asks about the forms inside:
 * `detail` says which.
 */
export function useDiscardQuestion(detail?: string) {
  const intl = useIntl()
  const { confirm, dialog } = useConfirm()
  const inDialog = use(DialogEditors) ?? undefined
  /** One press may tell of itself twice, as that on a tab does. */
  const isAsking = useRef(false)
  async function unlessTyped(go: () => unknown) {
    if (isAsking.current) return
    if (unsavedWork(inDialog).length === 0) return go()
    isAsking.current = true
    const isLetGo = await confirm({ ...discardRequest(intl), detail })
    isAsking.current = false
    if (isLetGo) await go()
  }
  return { unlessTyped, dialog }
}
