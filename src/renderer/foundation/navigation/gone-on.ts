/*
 * What takes seconds may end when the person is at something else by then. Nothing takes them away from that, nor the
 * letters that they type.
 */

const JUST_NOW_MS = 5_000
const NO_TEXT = ':is([type=checkbox], [type=radio], [type=range], [type=button], [type=submit], [type=file])'
const TEXT_FIELD = `input:not(${NO_TEXT}), textarea, [contenteditable=true]`

let movedAt = Number.NEGATIVE_INFINITY
let typed: { at: number; field: Element } | undefined
const typedIn = new WeakSet<Element>()

/** Notes when the person types and goes to another screen, for as long as the answered function is not called. */
export function followPerson(): () => void {
  const onInput = ({ target }: Event) => {
    typed = { at: performance.now(), field: target as Element }
    typedIn.add(typed.field)
  }
  const onMove = ({ navigationType }: NavigationCurrentEntryChangeEvent) => {
    if (navigationType !== 'replace') movedAt = performance.now()
  }
  document.addEventListener('input', onInput, true)
  window.navigation.addEventListener('currententrychange', onMove)
  return () => {
    document.removeEventListener('input', onInput, true)
    window.navigation.removeEventListener('currententrychange', onMove)
  }
}

/**
 * Whether they went to another screen since then, in `performance.now()`, or began to write. A field that has gone
 * counts no more: it may have asked for what they now wait for.
 */
export const hasGoneOnSince = (askedAt: number): boolean =>
  movedAt > askedAt || (typed !== undefined && typed.at > askedAt && typed.field.isConnected)

/** Whether letters may be on their way to the field that has the focus. */
export function isWriting(): boolean {
  const field = document.activeElement
  // What is typed in the page of an app is not seen from here.
  if (field?.matches('iframe')) return true
  if (!field?.matches(TEXT_FIELD)) return false
  if (typed?.field === field && performance.now() - typed.at < JUST_NOW_MS) return true
  // What a dialog proposes, such as a name, nobody has written.
  const isProposed = !typedIn.has(field) && field.closest('[role=dialog]') !== null
  return !isProposed && ('value' in field ? field.value : field.textContent) !== ''
}
