import { errorText } from '../../../shared/error-text.ts'
import { withTimeoutMessage } from '../../stores/with-timeout-message.ts'

export type ExtensionTrust = 'trusted' | 'untrusted' | 'blocked'

const ALLOW_LIST_MS = 15_000

/**
 * Whether the text starts with an entry of the allow list. Unless the entry ends in "/" or a space, it must be followed
 * by the end of the text or by one of the characters in `breaks`.
 */
function startsWithEntry(text: string, entry: string, breaks: string): boolean {
  const next = text[entry.length]
  return text.startsWith(entry) && (next === undefined || breaks.includes(next) || /[/ ]$/.test(entry))
}

export function matchesAllowListEntry(commandLine: string, entry: string): boolean {
  if (!entry.trim()) return false
  if (!URL.canParse(commandLine)) return startsWithEntry(commandLine, entry, ' ')
  // An address can start with the text of the entry but lead somewhere else, for example with ".." or a space before an
  // "@". So compare the parsed addresses too.
  const leadsThere = !URL.canParse(entry) || startsWithEntry(new URL(commandLine).href, new URL(entry).href, '/?#')
  return leadsThere && startsWithEntry(commandLine, entry, ' /?#')
}

/**
 * Checks whether the administrator's list allows an extension. Without a list, all extensions are trusted. If
 * `MARLO_ALLOWLIST_WARNING` is set, the list isn't used and the user is only warned. `listFailure` is the reason why
 * the list couldn't be read, which blocks every link.
 */
export async function checkExtensionTrust(
  commandLine: string,
): Promise<{ trust: ExtensionTrust; listFailure?: string }> {
  if (window.appConfig.get('MARLO_ALLOWLIST_WARNING')) return { trust: 'untrusted' }
  try {
    const allowed = await withTimeoutMessage(window.desktopBridge.getAllowedExtensions(), ALLOW_LIST_MS)
    const isAllowed = !allowed?.length || allowed.some((entry) => matchesAllowListEntry(commandLine, entry))
    return { trust: isAllowed ? 'trusted' : 'blocked' }
  } catch (error) {
    return { trust: 'blocked', listFailure: errorText(error) }
  }
}
