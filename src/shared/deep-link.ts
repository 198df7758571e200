const SCHEME = 'quorvane-agent'
/** Used by older links. */
const LEGACY_SCHEME = 'marlo'

/** The URL schemes that the operating system opens with Vesk. */
export const LINK_SCHEMES = [SCHEME, LEGACY_SCHEME]

export const isDeepLink = (text: string): boolean => LINK_SCHEMES.some((scheme) => text.startsWith(`${scheme}://`))

/** Whether the `protocol` of a parsed URL is one that opens Vesk. It ends with a colon. */
export const isDeepLinkProtocol = (protocol: string): boolean =>
  LINK_SCHEMES.some((scheme) => protocol === `${scheme}:`)

export const rewriteLegacyDeepLink = (text: string): string =>
  text.startsWith(`${LEGACY_SCHEME}://`) ? SCHEME + text.slice(LEGACY_SCHEME.length) : text

export const buildDeepLink = (pathAndQuery: string): string => `${SCHEME}://${pathAndQuery}`
