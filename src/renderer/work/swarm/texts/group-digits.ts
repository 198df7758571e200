import { APP_LOCALE } from '../../../../i18n/choose-locale.ts'

const figures = new Intl.NumberFormat(APP_LOCALE)

/** 12,345, as the person's language groups it. */
export const groupDigits = (count: number) => figures.format(count)
