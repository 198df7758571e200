import { createContext, type RefObject, use, useEffect, useRef } from 'react'
import { createStore } from '../../stores/create-store.ts'

export interface UnsavedWork {
  isUnsaved: () => boolean
  /** For what would outlast the page, as a dialog of a chat does. */
  discard?: () => void
  /** By which the person knows it, where that is not its page's title. */
  title?: () => string | undefined
}

type Editors = Set<RefObject<UnsavedWork>>

const editors: Editors = new Set()
const inDialogs = new WeakSet<RefObject<UnsavedWork>>()
/** Those in a dialog, which asks before it is dismissed. */
export const DialogEditors = createContext<Editors | null>(null)

export const unsavedWork = (among: Iterable<RefObject<UnsavedWork>> = editors) =>
  [...among].map(({ current }) => current).filter(({ isUnsaved }) => isUnsaved())

/** Whether anything stands in the window that could hold unsaved work. It changes with the forms, never while one is typed in. */
export const areFormsStanding = createStore(false)

const shownText = (element: Element | null | undefined) =>
  (element?.getAttribute('aria-label') ?? element?.textContent)?.trim()

/** The title of a dialog. */
export function titleOfDialog(dialog: Element | null): string | undefined {
  if (!dialog || dialog.hasAttribute('aria-label')) return shownText(dialog)
  return shownText(document.getElementById(dialog.getAttribute('aria-labelledby') ?? ''))
}

/** Chats that are out of sight have titles too. */
const titleOfPage = () => shownText([...document.querySelectorAll('h1')].find((title) => title.checkVisibility()))

/** The titles of all forms that hold unsaved work. What stands in a dialog goes by the outermost one's. */
export const unsavedForms = (): string[] => [
  ...new Set(
    unsavedWork([...editors].filter((work) => !inDialogs.has(work))).map(
      ({ title }) => title?.() || titleOfPage() || document.title,
    ),
  ),
]

/** For a page that stays where it is while another one is shown. */
export function closeDialogs() {
  for (const { current } of [...editors]) current.discard?.()
}

/**
 * While `isUnsaved` says so, whatever leads to another page, dismisses the dialog around it, or takes the page, its
 * window or Vesk away, asks the person first.
 */
export function useUnsavedWork(isUnsaved: UnsavedWork['isUnsaved'], more: Omit<UnsavedWork, 'isUnsaved'> = {}) {
  const work = useRef<UnsavedWork>({ isUnsaved, ...more })
  work.current = { isUnsaved, ...more }
  const inDialog = use(DialogEditors)
  useEffect(() => {
    editors.add(work)
    inDialog?.add(work)
    if (inDialog) inDialogs.add(work)
    areFormsStanding.set(true)
    return () => {
      editors.delete(work)
      inDialog?.delete(work)
      areFormsStanding.set(editors.size > 0)
    }
  }, [inDialog])
}
