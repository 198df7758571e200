import { MESSAGE_LOCALE } from './choose-locale.ts'
import { loadMessageCatalog } from './load-message-catalog.ts'

/** The page's texts. They are fetched while the page's own code is still being read. */
export const pageCatalog = loadMessageCatalog(MESSAGE_LOCALE)
