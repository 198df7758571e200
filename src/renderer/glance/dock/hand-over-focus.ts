let isDue = false

/**
 * Call this before the card is replaced by the button that brings it back, or the other way round. The new element then
 * gets keyboard focus.
 */
export function handOverFocus() {
  isDue = true
}

export function takeHandedFocus(place: HTMLElement | null) {
  if (!place || !isDue) return
  isDue = false
  if (document.activeElement === document.body) place.querySelector('button')?.focus({ preventScroll: true })
}
