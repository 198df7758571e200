let isDue = false

/** The card and the button that brings it back take each other's place, and the keyboard must not lose its own. */
export function handOverFocus() {
  isDue = true
}

export function takeHandedFocus(place: HTMLElement | null) {
  if (!place || !isDue) return
  isDue = false
  if (document.activeElement === document.body) place.querySelector('button')?.focus({ preventScroll: true })
}
