import { createContext, useContext } from 'react'
import { readStored } from '../../stores/page-storage.ts'

/** The sidebar's width, in pixels. */
export const NAV_DIMENSIONS = { NAV_WIDTH: 280, NAV_MIN_WIDTH: 200, NAV_MAX_WIDTH: 560 }

/** Below this window width, the frame collapses by itself. */
export const NAV_AUTO_COLLAPSE_WIDTH = 700

/** Where the header chrome stands; the frame that peeks over the content stands 5 above it. */
export const Z_INDEX = { HEADER: 100 }

export interface NavigationContextValue {
  isNavExpanded: boolean
  /** The person's choice, which is stored. */
  setIsNavExpanded: (expanded: boolean) => void
  /** As it is shown: in a narrow window, less than the person chose. */
  navWidth: number
  setNavWidth: (width: number) => void
  /** Shows the frame over the content for a moment, or hides it again. Stores nothing. */
  peekNav: (peek: boolean) => void
  navPeeking: boolean
}

export const NavigationContext = createContext<NavigationContextValue | null>(null)

export function clampNavWidth(width: number): number {
  const { NAV_WIDTH, NAV_MIN_WIDTH, NAV_MAX_WIDTH } = NAV_DIMENSIONS
  if (!Number.isFinite(width)) return NAV_WIDTH
  return Math.min(NAV_MAX_WIDTH, Math.max(NAV_MIN_WIDTH, Math.round(width)))
}

/** What the frame leaves to the screen beside it, as long as it can get narrower itself. */
const SCREEN_MIN_WIDTH = 380

/** How wide the frame is shown in a window, when the person has made it `wanted` wide. */
export const fittedNavWidth = (wanted: number, windowWidth: number): number =>
  clampNavWidth(Math.min(wanted, windowWidth - SCREEN_MIN_WIDTH))

export function readStoredNavWidth(): number {
  const stored = readStored('navigation_width')
  return clampNavWidth(stored?.trim() ? Number(stored) : Number.NaN)
}

export function useOptionalNavigationContext(): NavigationContextValue | null {
  return useContext(NavigationContext)
}

export function useNavigationContext(): NavigationContextValue {
  const value = useContext(NavigationContext)
  if (!value) throw new Error('useNavigationContext must be used within NavigationProvider')
  return value
}
