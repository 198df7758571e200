import type { GlancePrefs } from '../../../shared/glance/glance-prefs.ts'
import { saveGlancePrefs } from '../../serving/glance/glance-requests.ts'

/** A save that fails needs no words: the card keeps what the last push said. */
export const changePrefs = (prefs: GlancePrefs) =>
  void saveGlancePrefs(prefs).catch((error) => console.warn('The glance preferences were not saved:', error))
