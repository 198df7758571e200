import type { AnchorRef } from './steps/tour-step.ts'

const TEST_ID = 'testid:'

const anchorSelector = (anchor: AnchorRef): string =>
  anchor.startsWith(TEST_ID)
    ? `[data-testid="${CSS.escape(anchor.slice(TEST_ID.length))}"]`
    : `[data-tour~="${CSS.escape(anchor)}"]`

/** Neither it nor anything around it is taken out of the layout. */
const isDisplayed = (element: Element) => element.checkVisibility()

export const findTourAnchor = (anchor: AnchorRef): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>(anchorSelector(anchor))].find(isDisplayed)

export const isAnchorPresent = (anchor: AnchorRef): boolean => findTourAnchor(anchor) !== undefined

/** Whether the page has it at all, shown or not. */
export const isAnchorInPage = (anchor: AnchorRef): boolean => document.querySelector(anchorSelector(anchor)) !== null

/** The chat that is shown lets software be built in a project folder. */
export const detectBuildSurface = (): boolean => ['composer-build', 'composer-agent'].some(isAnchorPresent)

/** Something is asked or told in a dialog. */
export const isDialogOpen = (): boolean =>
  document.querySelector('[data-slot=dialog-overlay][data-state=open]') !== null

/** A menu or a list hangs open in the page. */
export const isMenuOpen = (): boolean =>
  document.querySelector('[data-radix-popper-content-wrapper] [data-state=open]') !== null

/** The screen holds places for what it does not know yet. */
export const isPageLoading = (): boolean =>
  [...document.querySelectorAll('main :is([data-slot=skeleton], [data-testid=qv-loader], .animate-spin)')].some(
    isDisplayed,
  )
