import type { GlancePipMessage } from '../../../shared/glance/glance-pip.ts'
import type { GlancePrefs } from '../../../shared/glance/glance-prefs.ts'

/** No page keeps preferences of its own: they come back with the next push. */
export const saveGlancePrefs = async (prefs: GlancePrefs) => window.desktopBridge?.engineGlancePrefsSet?.(prefs)

/** Brings back a floating glance that was closed. */
export const requestGlanceShowAgain = () => window.desktopBridge?.engineGlanceShowDesktop?.()

export const sendGlancePip = (message: GlancePipMessage) => window.desktopBridge?.engineGlancePip?.(message)
