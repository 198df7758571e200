const SCHEME = 'quorvane-agent'
/** Older links begin with it. */
const LEGACY_SCHEME = 'marlo'

/** The schemes that the operating system hands to Vesk. */
export const LINK_SCHEMES = [SCHEME, LEGACY_SCHEME]

export const isDeepLink = (text: string): boolean => LINK_SCHEMES.some((scheme) => text.startsWith(`${scheme}://`))

/** For the `protocol` of a parsed address, which ends in its colon. */
export const isDeepLinkProtocol = (protocol: string): boolean =>
  LINK_SCHEMES.some((scheme) => protocol === `${scheme}:`)

export const rewriteLegacyDeepLink = (text: string): string =>
  text.startsWith(`${LEGACY_SCHEME}://`) ? SCHEME + text.slice(LEGACY_SCHEME.length) : text

export const buildDeepLink = (pathAndQuery: string): string => `${SCHEME}://${pathAndQuery}`
