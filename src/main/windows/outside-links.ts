import { shell, type WebContents } from 'electron'
import { REFUSED_EXTERNAL_PROTOCOLS } from '../../shared/refused-protocols.ts'
import { isOwnPage } from '../index-page.ts'
import { mainLog } from '../log/main-log.ts'

/** For what Vesk's own page asks to have opened: it has judged the address, or asked the person. */
export const mayOpenOutside = (url: string): boolean =>
  URL.canParse(url) && !REFUSED_EXTERNAL_PROTOCOLS.includes(new URL(url).protocol)

/** Any frame can open a window or lead the page away, without a click. So this way starts no other kind of program. */
const WEB_AND_MAIL = ['http:', 'https:', 'mailto:']

function openOutside(url: string): void {
  const protocol = URL.parse(url)?.protocol
  if (!protocol) return
  if (WEB_AND_MAIL.includes(protocol))
    shell.openExternal(url).catch((error) => mainLog.warn('Could not open a link outside the app:', error))
  else mainLog.warn(`[Main] A page was not allowed to open an address of the kind ${protocol.slice(0, 40)}`)
}

/** A window shows Vesk's own page and nothing else, since that page can reach this process. Links go to the browser. */
export function keepToOwnPage(page: WebContents): void {
  page.setWindowOpenHandler(({ url }) => {
    openOutside(url)
    return { action: 'deny' }
  })
  page.on('will-navigate', (event) => {
    if (isOwnPage(event.url)) return
    event.preventDefault()
    openOutside(event.url)
  })
}
