import { NAV_AUTO_COLLAPSE_WIDTH } from '../../foundation/kit/navigation-frame.ts'

/** Whether the navigation frame is shown, and why it is not. */
interface NavigationState {
  isExpanded: boolean
  /** The window became narrow; the person did not hide it. */
  isAutoCollapsed: boolean
  /** It lies over the content for a moment. */
  isPeeking: boolean
}

export const chosen = (isExpanded: boolean): NavigationState => ({
  isExpanded,
  isAutoCollapsed: false,
  isPeeking: false,
})

const autoCollapsed: NavigationState = { isExpanded: false, isAutoCollapsed: true, isPeeking: false }

const isNarrow = (width: number) => width < NAV_AUTO_COLLAPSE_WIDTH

/** `before`: the window's width until now; none at the start. */
export function fitted(state: NavigationState, width: number, before = Number.POSITIVE_INFINITY): NavigationState {
  if (isNarrow(width) === isNarrow(before)) return state
  if (isNarrow(width)) return state.isExpanded && !state.isPeeking ? autoCollapsed : state
  return state.isAutoCollapsed ? chosen(true) : state
}

/** A look that ends leaves the frame as it was found, unless the person decided meanwhile. */
export function peeked(state: NavigationState, isPeeking: boolean): NavigationState {
  const isDone = isPeeking ? state.isExpanded : !state.isPeeking
  return isDone ? state : { ...state, isExpanded: isPeeking, isPeeking }
}
