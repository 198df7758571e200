import { useRef } from 'react'
import { useIntl } from 'react-intl'
import { unsavedWork } from '../navigation/unsaved-work.ts'
import { discardRequest } from './discard-request.ts'
import { useConfirm } from './use-confirm.tsx'

/** For what takes a part of a page away: where something typed would be lost with it, the person is asked first. */
export function useDiscardQuestion() {
  const intl = useIntl()
  const { confirm, dialog } = useConfirm()
  /** One press may tell of itself twice, as that on a tab does. */
  const isAsking = useRef(false)
  async function unlessTyped(go: () => void) {
    if (isAsking.current) return
    if (unsavedWork().length === 0) return go()
    isAsking.current = true
    const isLetGo = await confirm(discardRequest(intl))
    isAsking.current = false
    if (isLetGo) go()
  }
  return { unlessTyped, dialog }
}
