import type { GlancePrefs } from '../../../shared/glance/glance-prefs.ts'
import { saveGlancePrefs } from '../../serving/glance/glance-requests.ts'

/** Saves the preferences. A failed save shows no message, because the card simply keeps its previous preferences. */
export const trySaveGlancePrefs = (prefs: GlancePrefs) =>
  void saveGlancePrefs(prefs).catch((error) => console.warn('Failed to save the glance preferences:', error))
