import { isAmong, isBoolean, isNumber, isShaped, orNull } from '../checks.ts'
import { isRecord } from '../is-record.ts'

/** In the order in which the floating glance tries them. */
export const GLANCE_CORNERS = ['bottom-right', 'top-right', 'bottom-left', 'top-left'] as const
export type GlanceCorner = (typeof GLANCE_CORNERS)[number]

export const GLANCE_DEFAULT_CORNER: GlanceCorner = 'bottom-right'

export interface GlancePlace {
  displayId: number
  corner: GlanceCorner
}

export interface GlancePrefs {
  /** The card shows in the sidebar. */
  inApp: boolean
  /** When it floats: while no window of Vesk is on screen, or whenever it has something to show. */
  desktop: 'off' | 'away' | 'busy'
  desktopOptIn: boolean
  desktopCollapsed: boolean
  /** Where the person dropped it last. */
  desktopPlace: GlancePlace | null
  desktopHintSeen: boolean
}

export const GLANCE_DEFAULT_PREFS: GlancePrefs = {
  inApp: true,
  desktop: 'away',
  desktopOptIn: false,
  desktopCollapsed: false,
  desktopPlace: null,
  desktopHintSeen: false,
}

export const isGlancePrefs = isShaped<GlancePrefs>({
  inApp: isBoolean,
  desktop: isAmong(['off', 'away', 'busy']),
  desktopOptIn: isBoolean,
  desktopCollapsed: isBoolean,
  desktopPlace: orNull(isShaped<GlancePlace>({ displayId: isNumber, corner: isAmong(GLANCE_CORNERS) })),
  desktopHintSeen: isBoolean,
})

/** What is stored may come from an older version, or be damaged. */
export function normalizeGlancePrefs(stored: unknown): GlancePrefs {
  const prefs = isRecord(stored) ? { ...GLANCE_DEFAULT_PREFS, ...stored } : null
  return isGlancePrefs(prefs) ? prefs : GLANCE_DEFAULT_PREFS
}

export const isGlanceDesktopOn = ({ desktopOptIn, desktop }: GlancePrefs) => desktopOptIn && desktop !== 'off'

export const setGlanceDesktopOptIn = (prefs: GlancePrefs, desktopOptIn: boolean): GlancePrefs => ({
  ...prefs,
  desktopOptIn,
  desktop: desktopOptIn && prefs.desktop === 'off' ? 'away' : prefs.desktop,
})
