/** Menus without a button of their own, with what had the focus before them. */
const openers = new WeakMap<Element, Element | null>()

export function rememberOpener(menu: Element | null, opener: Element | null): void {
  if (menu) openers.set(menu, opener)
}

/** Where the focus belongs once what opens now has closed. A menu will be gone by then: whatever opened it stands in. */
export function currentOpener(focused = document.activeElement): Element | null {
  const menu = focused?.closest('[role=menu]')
  if (!menu) return focused
  return currentOpener(openers.get(menu) ?? document.getElementById(menu.getAttribute('aria-labelledby') ?? ''))
}
