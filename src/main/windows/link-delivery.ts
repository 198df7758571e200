import type { BrowserWindow } from 'electron'
import { mainLog } from '../log/main-log.ts'
import { sendToWindow } from '../reach.ts'

const DUPLICATE_MS = 2000

/**
 * Returns a function that tells whether a link is new. A link that was already sent a moment ago isn't, because some
 * browsers send the same click twice.
 */
export function createDuplicateFilter(now: () => number = Date.now): (link: string) => boolean {
  const sent = new Map<string, number>()
  return (link) => {
    for (const [other, time] of sent) if (now() - time >= DUPLICATE_MS) sent.delete(other)
    if (sent.has(link)) return false
    sent.set(link, now())
    return true
  }
}

const isNewLink = createDuplicateFilter()

function sendSharedSessionLink(window: BrowserWindow, link: string): void {
  if (isNewLink(link)) sendToWindow(window, 'open-shared-session', link)
  else mainLog.info('[Main] Ignoring burst duplicate session deep link')
}

/** Whether a link is passed on to a page, which handles it. */
export const isHandledByPage = ({ hostname }: URL): boolean => hostname === 'extension' || hostname === 'sessions'

export function sendLinkToPage(window: BrowserWindow, link: string): void {
  const { hostname } = new URL(link)
  if (hostname === 'extension') sendToWindow(window, 'add-extension', link)
  else if (hostname === 'sessions') sendSharedSessionLink(window, link)
}
