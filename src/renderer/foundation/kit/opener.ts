/** The element that had focus before a menu opened, keyed by menu. Only for menus that weren't opened by a button. */
const openers = new WeakMap<Element, Element | null>()

export function rememberOpener(menu: Element | null, opener: Element | null): void {
  if (menu) openers.set(menu, opener)
}

/**
 * Returns the element to focus after the dialog or menu that is about to open has closed. If focus is in a menu,
 * returns the element that opened that menu, because the menu itself will have closed by then.
 */
export function findFocusReturnTarget(focused = document.activeElement): Element | null {
  const menu = focused?.closest('[role=menu]')
  if (!menu) return focused
  return findFocusReturnTarget(openers.get(menu) ?? document.getElementById(menu.getAttribute('aria-labelledby') ?? ''))
}
