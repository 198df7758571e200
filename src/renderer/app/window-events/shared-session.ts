import { importSession } from '../../engine/sessions/session-calls.ts'

const SCHEME = 'quorvane-agent://'
/** Older links begin with it. */
const LEGACY_SCHEME = 'marlo://'

export const isDeepLinkUrl = (text: string) => text.startsWith(SCHEME) || text.startsWith(LEGACY_SCHEME)

export const rewriteLegacyDeepLink = (text: string) =>
  text.startsWith(LEGACY_SCHEME) ? SCHEME + text.slice(LEGACY_SCHEME.length) : text

export const isSharedSessionLink = (link: string) =>
  isDeepLinkUrl(link) && rewriteLegacyDeepLink(link).startsWith(`${SCHEME}sessions/nostr`)

/** Fetches the session that a share link names into the sessions of this machine. */
export const importSharedSession = (link: string) =>
  importSession(link, 'nostr', window.appConfig.get('MARLO_WORKING_DIR') ?? '')
