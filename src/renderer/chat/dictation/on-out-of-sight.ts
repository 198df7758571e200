function isCovered(element: HTMLElement): boolean {
  const { x, y, width, height } = element.getBoundingClientRect()
  const top = document.elementFromPoint(x + width / 2, y + height / 2)
  // Beside an open menu nothing takes the pointer, and the page itself is found.
  return top !== null && !top.contains(element) && !element.contains(top)
}

/**
 * Tells when an element can be seen no more: its window is put away, it is not drawn, or something has opened over it
 * and taken the focus, such as a dialog or an app that fills the window. Answers what ends that.
 */
export function onOutOfSight(element: HTMLElement, listener: () => void): () => void {
  const look = () => (document.hidden || !element.checkVisibility()) && listener()
  const observer = new ResizeObserver(look)
  observer.observe(element)
  const ending = new AbortController()
  document.addEventListener('visibilitychange', look, ending)
  document.addEventListener('focusin', () => isCovered(element) && listener(), ending)
  return () => {
    observer.disconnect()
    ending.abort()
  }
}
