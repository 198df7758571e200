const OWN_MOVES = ['wheel', 'pointerdown', 'keydown']

/**
 * Scrolls an element to the middle, or where `options` say, and again whenever `frame` grows: what stands above it may still be loading. That
 * ends with the person's first move, or when what it gives is called.
 */
export function keepInView(element: Element, frame: Element, options?: ScrollIntoViewOptions): () => void {
  const scroll = () => element.scrollIntoView({ block: 'center', ...options })
  const sizes = new ResizeObserver(scroll)
  function end() {
    sizes.disconnect()
    for (const move of OWN_MOVES) window.removeEventListener(move, end, true)
  }
  scroll()
  sizes.observe(frame)
  for (const move of OWN_MOVES) window.addEventListener(move, end, { capture: true, passive: true })
  return end
}
