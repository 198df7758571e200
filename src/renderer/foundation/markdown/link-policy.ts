import { decodedUri } from '../../../shared/decoded-uri.ts'
import { REFUSED_EXTERNAL_PROTOCOLS } from '../../../shared/refused-protocols.ts'

/** What a link of a message may do. Its text comes from a model, a tool or a web page, so none of it is trusted. */

/** These open in the system at once; any other scheme is asked about. */
const ALLOWED_LINK_PROTOCOLS: readonly string[] = [
  ...['http:', 'https:', 'mailto:', 'tel:', 'sms:', 'facetime:', 'facetime-audio:', 'slack:', 'discord:', 'tg:'],
  ...['telegram:', 'whatsapp:', 'skype:', 'msteams:', 'vscode:', 'vscode-insiders:', 'vscodium:', 'jetbrains:'],
  ...['sublime:', 'atom:', 'github-mac:', 'github-windows:', 'sourcetree:', 'cursor:', 'spotify:', 'music:', 'itmss:'],
  ...['vlc:', 'zoommtg:', 'zoomus:', 'webex:', 'meet:', 'notion:', 'obsidian:', 'bear:', 'things:', 'omnifocus:'],
  ...['todoist:', 'evernote:', 'onenote:', 'dropbox:', 'googledrive:', 'onedrive:', 'googlechrome:', 'firefox:'],
  ...['safari:', 'quorvane-agent:', 'marlo:'],
]

export const WEB_LINK_PROTOCOLS: readonly string[] = ['http:', 'https:']

/** The scheme with its colon; nothing for an address that is not absolute. */
export const urlProtocol = (url: string): string | null => (URL.canParse(url) ? new URL(url).protocol : null)

const hasProtocolOf = (protocols: readonly string[], url: string) => protocols.includes(urlProtocol(url) ?? '')

export const isAllowedLinkProtocol = (url: string): boolean => hasProtocolOf(ALLOWED_LINK_PROTOCOLS, url)

/** The file of this computer that an address names. What begins with two slashes may lie on another one. */
export function fileOf(url: string): string | undefined {
  // One letter before the colon is a drive of Windows.
  const path = decodedUri(url).replace(/^\/(?=[a-z]:)/i, '')
  const isPath = urlProtocol(url) === null || /^[a-z]:/i.test(path)
  return isPath && !/^(?:$|[?#]|[\\/]{2})/.test(path) ? path : undefined
}

/** Nothing in place of an address that the main process would refuse to open: it goes before anything is drawn. */
export const stripUnsafeUrl = (url: string): string => (hasProtocolOf(REFUSED_EXTERNAL_PROTOCOLS, url) ? '' : url)

/** What an address in a message leads to: a file is named by its path, which is never opened, and www.a.example is no file. */
export const safeAddress = (url: string): string =>
  stripUnsafeUrl(url.replace(/^file:\/\/(?=\/[^\\/])/i, '').replace(/^(?=www\.[^/]+\.)/i, 'http://'))
