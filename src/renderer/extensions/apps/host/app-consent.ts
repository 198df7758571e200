type Wish = 'link' | 'message'

/** The browser remembers a press for five seconds, in which an app could use it again and again. */
const PRESS_LASTS_MS = 5000

/**
 * What an app may do beyond its own frame. Right after a press in it, it has what it wants. By itself it may ask for it
 * once, and then not again before the next press.
 */
export function createAppConsent() {
  const used = new Map<Wish, number>()
  const asked = new Set<Wish>()
  return (wish: Wish, isPressed: boolean): 'do' | 'ask' | 'refuse' => {
    if (isPressed && Date.now() - (used.get(wish) ?? Number.NEGATIVE_INFINITY) >= PRESS_LASTS_MS) {
      used.set(wish, Date.now())
      asked.delete(wish)
      return 'do'
    }
    if (asked.has(wish)) return 'refuse'
    asked.add(wish)
    return 'ask'
  }
}

export type AppConsent = ReturnType<typeof createAppConsent>
