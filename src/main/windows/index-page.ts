import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

/** The page that every window shows; its hash chooses what it becomes. */
export const indexPage = pathToFileURL(join(__dirname, '../renderer/main_window/index.html')).href

export const isOwnPage = (url: string) => url === indexPage || url.startsWith(`${indexPage}#`)
