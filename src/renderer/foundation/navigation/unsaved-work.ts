import { createContext, type RefObject, use, useEffect, useRef } from 'react'

export interface UnsavedWork {
  isUnsaved: () => boolean
  /** For what would outlast the page, as a dialog of a chat does. */
  discard?: () => void
}

type Editors = Set<RefObject<UnsavedWork>>

const editors: Editors = new Set()
/** Those in a dialog, which asks before it is dismissed. */
export const DialogEditors = createContext<Editors | null>(null)

export const unsavedWork = (among = editors) =>
  [...among].map(({ current }) => current).filter(({ isUnsaved }) => isUnsaved())

/** For a page that stays where it is while another one is shown. */
export function closeDialogs() {
  for (const { current } of [...editors]) current.discard?.()
}

/** While `isUnsaved` says so, whatever leads to another page, or dismisses the dialog around it, asks the person first. */
export function useUnsavedWork(isUnsaved: UnsavedWork['isUnsaved'], discard?: UnsavedWork['discard']) {
  const work = useRef<UnsavedWork>({ isUnsaved, discard })
  work.current = { isUnsaved, discard }
  const inDialog = use(DialogEditors)
  useEffect(() => {
    editors.add(work)
    inDialog?.add(work)
    return () => {
      editors.delete(work)
      inDialog?.delete(work)
    }
  }, [inDialog])
}
