import { nativeTheme } from 'electron'

/** The colour of the pages' ground, seen for as long as a window has nothing else to show. */
export const pageBackground = (): string => (nativeTheme.shouldUseDarkColors ? '#0b1220' : '#f8fafc')
