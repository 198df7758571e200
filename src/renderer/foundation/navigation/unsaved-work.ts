import { createContext, type RefObject, use, useEffect, useRef } from 'react'
import { dotted } from '../../../shared/dotted.ts'
import { withTimeLimit } from '../../../shared/time/time-limit.ts'
import { createStore } from '../../stores/create-store.ts'
import { createMapStore, type MapStore } from '../../stores/map-store.ts'
import { shownHeading } from './go-on-at-heading.ts'

export interface UnsavedWork {
  isUnsaved: () => boolean
  /** For what would outlast the page, as a dialog of a chat does. */
  discard?: () => void
  /** By which the person knows it, where that is not its page's title. */
  title?: () => string | undefined
  /** It stays while other pages are shown, and is lost with the window alone. */
  isOfWindow?: boolean
  /**
   * For `useSavedWhenLeft`, whose field Escape, a menu or a step back take away without its being left: it is saved then.
   * Where the whole window goes, it is saved first, and the person is asked only when this answers false or fails.
   */
  save?: () => Promise<unknown>
}

type Editors = Set<RefObject<UnsavedWork>>

const editors: Editors = new Set()
const inDialogs = new WeakSet<RefObject<UnsavedWork>>()
/** Those in a dialog, which asks before it is dismissed. */
export const DialogEditors = createContext<Editors | null>(null)

export const unsavedWork = (among: Iterable<RefObject<UnsavedWork>> = editors) =>
  [...among]
    .map(({ current }) => current)
    .filter(({ isUnsaved, isOfWindow, save }) => !isOfWindow && !save && isUnsaved())

/** What the window keeps of forms that need not stand any more. */
interface KeptWork {
  isAny: () => boolean
  /** Of all that would be lost. */
  titles: () => string[]
  /** Looks whose subjects are still there. */
  look: () => Promise<unknown>
}

const keptWork: KeptWork[] = []

/** Whether there is anything in the window that could hold unsaved work. It changes with the forms, never while one is typed in. */
export const areFormsStanding = createStore(false)
const countForms = () => areFormsStanding.set(editors.size > 0 || keptWork.some(({ isAny }) => isAny()))

const shownText = (element: Element | null | undefined) =>
  (element?.getAttribute('aria-label') ?? element?.textContent)?.trim()

/** The title of a dialog. */
export function titleOfDialog(dialog: Element | null): string | undefined {
  if (!dialog || dialog.hasAttribute('aria-label')) return shownText(dialog)
  return shownText(document.getElementById(dialog.getAttribute('aria-labelledby') ?? ''))
}

const titleOfPage = () => shownText(shownHeading())

/** Whoever leaves waits no longer for a field to be saved. */
const SAVED_WITHIN_MS = 3_000

const couldSave = async (save: () => Promise<unknown>) =>
  (await withTimeLimit(save(), SAVED_WITHIN_MS, 'It is not saved yet').catch(() => false)) !== false

/**
 * The titles of all forms that hold unsaved work. What stands in a dialog goes by the outermost one's. `isAskedAlready`
 * is for a question that stands: nothing is saved or looked for anew.
 */
export async function unsavedForms(isAskedAlready = false): Promise<string[]> {
  const titles = [...editors].map(async (work) => {
    const { isUnsaved, save, title } = work.current
    if (!isUnsaved() || (save ? !isAskedAlready && (await couldSave(save)) : inDialogs.has(work))) return []
    return title?.() || titleOfPage() || document.title
  })
  if (!isAskedAlready) await Promise.all(keptWork.map(({ look }) => look()))
  return [...new Set([...(await Promise.all(titles)).flat(), ...keptWork.flatMap((kept) => kept.titles())])]
}

export interface TypedStore<V> extends MapStore<V> {
  /** The person knows it by the title of its dialog or page, and by `about` where that shows several. */
  put: (key: string, value: V | undefined, about?: string) => void
}

/**
 * For what a person types and has yet to save or send, by what it belongs to. It outlives whatever shows it, and every
 * way out of the window asks about it, for as long as its subject is there: nobody finds the text without that.
 */
export function createTypedStore<V>({
  isUnsaved = () => true,
  isThere = async () => true,
}: {
  isUnsaved?: (value: V, key: string) => boolean
  /** For what may go while nobody looks. Where that cannot be told, it is there. */
  isThere?: (key: string) => Promise<boolean>
} = {}): TypedStore<V> {
  const store = createMapStore<V>()
  const titles = new Map<string, string>()
  const titleHere = () =>
    titleOfDialog(document.activeElement?.closest('[role=dialog]') ?? null) || titleOfPage() || document.title
  const unsaved = () => [...store.get()].flatMap(([key, value]) => (isUnsaved(value, key) ? key : []))
  const lost = new Set<string>()
  const lookFor = async (key: string) => {
    const isFound = await withTimeLimit(isThere(key), SAVED_WITHIN_MS, 'It is not known yet').catch(() => true)
    if (isFound) lost.delete(key)
    else lost.add(key)
  }
  keptWork.push({
    isAny: () => store.get().size > 0,
    titles: () => unsaved().flatMap((key) => (lost.has(key) ? [] : titles.get(key)!)),
    look: () => Promise.all(unsaved().map(lookFor)),
  })
  store.subscribe(countForms)
  return {
    ...store,
    put(key, value, about) {
      if (value !== undefined && !store.get().has(key)) titles.set(key, dotted(titleHere(), about))
      store.put(key, value)
    },
  }
}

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
      countForms()
      const { isUnsaved: isStillUnsaved, save } = work.current
      if (save && isStillUnsaved()) void save()
    }
  }, [inDialog])
}
