/**
 * Matches the active element if focus is lost or about to be: it is on no element, in a chat that the user has left, or
 * in a dialog that is closing.
 */
const LOST_FOCUS = 'body, :is([inert], [role=dialog][data-state=closed]) *'

/** Returns the heading of the visible screen. Hidden chats have headings too. */
export const findVisibleHeading = () =>
  [...document.querySelectorAll('h1')].find((heading) => heading.checkVisibility())

/**
 * Moves focus to the heading of the screen. Call this after removing the focused element, if there is no element next
 * to it to take focus.
 */
export function focusPageHeading(): void {
  if (!document.activeElement?.matches(LOST_FOCUS)) return
  const heading = findVisibleHeading()
  if (!heading) return
  heading.tabIndex = -1
  heading.style.outline = 'none'
  heading.focus({ preventScroll: true })
}
