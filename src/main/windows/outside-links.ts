import { shell, type WebContents } from 'electron'
import { REFUSED_EXTERNAL_PROTOCOLS } from '../../shared/refused-protocols'
import { mainLog } from '../log/main-log'
import { isOwnPage } from './index-page'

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
