import { useSyncExternalStore } from 'react'
import { useOptionalNavigationContext } from '../foundation/kit/navigation-frame.ts'

/** A window narrower than this has less room for what floats over its top. */
const NARROW_WINDOW_WIDTH = 930

const narrow = window.matchMedia(`(max-width: ${NARROW_WINDOW_WIDTH - 1}px)`)

const subscribe = (changed: () => void) => {
  narrow.addEventListener('change', changed)
  return () => narrow.removeEventListener('change', changed)
}

const useNarrowWindow = (): boolean => useSyncExternalStore(subscribe, () => narrow.matches)

/** How much of a chat's top belongs to the window's floating chrome. */
export function useBandHeight(): string {
  const isNarrow = useNarrowWindow()
  const hasSidebar = useOptionalNavigationContext()?.isNavExpanded ?? true
  return isNarrow || !hasSidebar ? '4rem' : '3rem'
}
