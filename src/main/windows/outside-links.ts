import { shell, type WebContents } from 'electron'
import { mainLog } from '../log/main-log'
import { isOwnPage } from './index-page'

/** Handing these to the system could run or show something that a page chose. */
export const REFUSED_EXTERNAL_PROTOCOLS = [
  'file:',
  'javascript:',
  'data:',
  'vbscript:',
  'blob:',
  'about:',
  'chrome:',
  'chrome-extension:',
]

export const mayOpenOutside = (url: string): boolean =>
  URL.canParse(url) && !REFUSED_EXTERNAL_PROTOCOLS.includes(new URL(url).protocol)

const openOutside = (url: string) => {
  if (mayOpenOutside(url))
    shell.openExternal(url).catch((error) => mainLog.warn('Could not open a link outside the app:', error))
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
