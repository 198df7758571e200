import { type RefObject, useEffect, useRef } from 'react'

export interface UnsavedWork {
  isUnsaved: () => boolean
  /** For what would outlast the page, as a dialog of a chat does. */
  discard?: () => void
}

const editors = new Set<RefObject<UnsavedWork>>()

export const unsavedWork = () => [...editors].map(({ current }) => current).filter(({ isUnsaved }) => isUnsaved())

/** While `isUnsaved` says so, whatever leads to another page asks the person first. */
export function useUnsavedWork(isUnsaved: UnsavedWork['isUnsaved'], discard?: UnsavedWork['discard']) {
  const work = useRef<UnsavedWork>({ isUnsaved, discard })
  work.current = { isUnsaved, discard }
  useEffect(() => {
    editors.add(work)
    return () => void editors.delete(work)
  }, [])
}
