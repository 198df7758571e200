/// <reference types="vite/client" />
import type { MessageLocale } from './choose-locale.ts'

/** Texts by their ids, as ICU messages. */
export type MessageCatalog = Record<string, string>

type CatalogModule = { default?: MessageCatalog } | MessageCatalog

/** A module for each language, loaded when it is the page's. The build writes them. */
const modules = import.meta.glob<CatalogModule>('./compiled/*.json')

/** The page's texts in its language. An empty table stands for English, which the code carries itself. */
export async function loadMessageCatalog(locale: MessageLocale, catalogs = modules): Promise<MessageCatalog> {
  if (locale === 'en') return {}
  try {
    const catalog = await catalogs[`./compiled/${locale}.json`]!()
    return (catalog.default ?? catalog) as MessageCatalog
  } catch {
    console.warn(`[i18n] No message catalog found for locale "${locale}", falling back to English.`)
    return {}
  }
}
