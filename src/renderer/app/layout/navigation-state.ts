import { NAV_AUTO_COLLAPSE_WIDTH } from '../../foundation/kit/navigation-frame.ts'

/** Whether the sidebar is shown and, if not, why. */
interface NavigationState {
  isExpanded: boolean
  /** Whether the sidebar collapsed because the window became narrow, not because the user hid it. */
  isAutoCollapsed: boolean
  /** Whether the sidebar overlays the content for a moment. */
  isPeeking: boolean
}

export const createNavigationState = (isExpanded: boolean): NavigationState => ({
  isExpanded,
  isAutoCollapsed: false,
  isPeeking: false,
})

const autoCollapsed: NavigationState = { isExpanded: false, isAutoCollapsed: true, isPeeking: false }

const isNarrow = (width: number) => width < NAV_AUTO_COLLAPSE_WIDTH

/** Updates the state for a new window width. Omit `previousWidth` at startup. */
export function fitNavigationToWidth(
  state: NavigationState,
  width: number,
  previousWidth = Number.POSITIVE_INFINITY,
): NavigationState {
  if (isNarrow(width) === isNarrow(previousWidth)) return state
  if (isNarrow(width)) return state.isExpanded && !state.isPeeking ? autoCollapsed : state
  return state.isAutoCollapsed ? createNavigationState(true) : state
}

/**
 * Starts or ends a peek, during which the sidebar overlays the content. Afterwards, the sidebar returns to its previous
 * state, unless the user has shown or hidden it in the meantime.
 */
export function setNavigationPeek(state: NavigationState, isPeeking: boolean): NavigationState {
  const isDone = isPeeking ? state.isExpanded : !state.isPeeking
  return isDone ? state : { ...state, isExpanded: isPeeking, isPeeking }
}
