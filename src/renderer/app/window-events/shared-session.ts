import { rewriteLegacyDeepLink } from '../../../shared/deep-link.ts'

export const isSharedSessionLink = (link: string) =>
  rewriteLegacyDeepLink(link).startsWith('quorvane-agent://sessions/nostr')
