import { rewriteLegacyDeepLink } from '../../../shared/deep-link.ts'
import { importSession } from '../../engine/sessions/session-calls.ts'

export const isSharedSessionLink = (link: string) =>
  rewriteLegacyDeepLink(link).startsWith('quorvane-agent://sessions/nostr')

/** Fetches the session that a share link names into the sessions of this machine. */
export const importSharedSession = (link: string) =>
  importSession(link, 'nostr', window.appConfig.get('MARLO_WORKING_DIR') ?? '')
