const OWN_MOVES = ['wheel', 'pointerdown', 'keydown']

/**
 * Scrolls an element to the middle, and again whenever `frame` grows: what stands above it may still be loading. That
 * ends with the person's first move, or when what it gives is called.
 */
export function keepInView(element: Element, frame: Element): () => void {
  const sizes = new ResizeObserver(() => element.scrollIntoView({ block: 'center' }))
  function end() {
    sizes.disconnect()
    for (const move of OWN_MOVES) window.removeEventListener(move, end, true)
  }
  element.scrollIntoView({ block: 'center' })
  sizes.observe(frame)
  for (const move of OWN_MOVES) window.addEventListener(move, end, { capture: true, passive: true })
  return end
}
