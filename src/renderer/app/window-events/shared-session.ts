import { rewriteLegacyDeepLink } from '../../../shared/deep-link.ts'
import { importSessionText } from '../sessions/session-commands.ts'

export const isSharedSessionLink = (link: string) =>
  rewriteLegacyDeepLink(link).startsWith('quorvane-agent://sessions/nostr')

/** Fetches the session that a share link names into the sessions of this machine. */
export const importSharedSession = (link: string) => importSessionText(link, 'nostr')
