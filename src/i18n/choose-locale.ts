import { SETTINGS_LANGUAGES, type SettingsLanguage } from '../shared/settings.ts'

export type MessageLocale = Exclude<SettingsLanguage, 'system'>

/** The languages that Vesk speaks. */
export const SUPPORTED_LOCALES = SETTINGS_LANGUAGES.filter((language) => language !== 'system')

export interface LocaleChoice {
  /** For dates, times and numbers; it may name a region whose texts are those of its language. */
  locale: string
  messageLocale: MessageLocale
}

/** Chinese is written in two ways, whatever the region is called. */
function chineseLocaleTag(tag: string): string {
  const lower = tag.toLowerCase()
  if (/^zh-(hant|tw|hk|mo)(-|$)/.test(lower)) return 'zh-TW'
  return /^zh(-|$)/.test(lower) ? 'zh-CN' : tag
}

const supported = (tag: string) => SUPPORTED_LOCALES.find((locale) => locale === tag)

function canonical(tag: string): string | undefined {
  try {
    return Intl.getCanonicalLocales(tag)[0]
  } catch {
    return
  }
}

/** The first language that the person wants and Vesk speaks. What the settings say comes before the system's list. */
export function chooseLocale(
  configured: unknown = globalThis.window?.appConfig?.get('MARLO_LOCALE'),
  preferred: readonly string[] = globalThis.navigator?.languages ?? [],
): LocaleChoice {
  const wanted = [...(typeof configured === 'string' ? [configured] : []), ...preferred].filter(Boolean)
  for (const candidate of wanted) {
    const tag = chineseLocaleTag(candidate.replaceAll('_', '-'))
    const exact = supported(tag)
    if (exact) return { locale: exact, messageLocale: exact }
    const language = supported(tag.split('-')[0]!)
    if (language) return { locale: canonical(tag) ?? language, messageLocale: language }
  }
  return { locale: 'en', messageLocale: 'en' }
}

/** Chosen once; another language is spoken from the page's next start on. */
export const { locale: APP_LOCALE, messageLocale: MESSAGE_LOCALE } = chooseLocale()
