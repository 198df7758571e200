import type { IntlConfig } from 'react-intl'
import type { LocaleChoice } from './choose-locale.ts'
import type { MessageCatalog } from './load-message-catalog.ts'

/** What the localisation provider gets: the page's language, its texts, and who hears when one is missing. */
export function createIntlConfig({ locale, messageLocale }: LocaleChoice, messages: MessageCatalog): IntlConfig {
  const isEnglish = messageLocale === 'en'
  // Whoever looked for the catalog has said already that there is none.
  const isCatalogMissing = !isEnglish && Object.keys(messages).length === 0

  let isToldOf = locale === messageLocale
  const tellOfFallback = () => {
    if (!isToldOf) console.warn(`[i18n] Locale "${locale}" has no translations; falling back to "${messageLocale}".`)
    isToldOf = true
  }
  if (isEnglish) tellOfFallback()

  const handleIntlError: IntlConfig['onError'] = (error) => {
    if (error.code !== 'MISSING_TRANSLATION' || (locale === messageLocale && !isCatalogMissing)) console.error(error)
    else if (!isCatalogMissing) tellOfFallback()
  }
  // The texts in the code are English of any region. Told so, the library makes no error of each of them.
  return { locale, defaultLocale: isEnglish ? locale : 'en', messages, onError: handleIntlError }
}
