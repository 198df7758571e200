import type { GlancePrefs } from './glance/glance-prefs.ts'

export interface KeyboardShortcutMap {
  focusWindow: string | null
  newChatWindow: string | null
  openDirectory: string | null
  settings: string | null
  find: string | null
  findNext: string | null
  findPrevious: string | null
  alwaysOnTop: string | null
  toggleNavigation: string | null
}

export const DefaultKeyboardShortcuts: KeyboardShortcutMap = {
  focusWindow: 'CommandOrControl+Alt+G',
  newChatWindow: 'CommandOrControl+N',
  openDirectory: 'CommandOrControl+O',
  settings: 'CommandOrControl+,',
  find: 'CommandOrControl+F',
  findNext: 'CommandOrControl+G',
  findPrevious: 'CommandOrControl+Shift+G',
  alwaysOnTop: 'CommandOrControl+Shift+T',
  toggleNavigation: 'CommandOrControl+/',
}

/** An engine that the person runs elsewhere, used in place of the application's own. */
export interface ExternalMarlod {
  enabled: boolean
  url: string
  secret: string
  /** SHA-256 of its certificate: "sha256/" and base64, or hex bytes joined by colons. */
  certFingerprint?: string
}

export const SETTINGS_LANGUAGES = [
  'system',
  'en',
  'es',
  'fr',
  'de',
  'it',
  'pt',
  'id',
  'ms',
  'vi',
  'hi',
  'ja',
  'ko',
  'ru',
  'tr',
  'zh-CN',
  'zh-TW',
] as const
export type SettingsLanguage = (typeof SETTINGS_LANGUAGES)[number]

type TourStatus = 'open' | 'paused' | 'done' | 'skipped' | 'interrupted'

interface LegacyTourMark {
  version: number
  status: TourStatus
  step?: string
}

/** How far the person has come with a guided tour. */
export interface TourMark {
  status: TourStatus
  /** Where it stands, or has stopped. */
  step?: string
  /** It stopped before its end, and the offer to go on has been shown. */
  offered?: boolean
}

export interface TourMarks {
  version: number
  /** No tour opens by itself. */
  disabled?: boolean
  /** A tour without an entry has not been seen. */
  tours: Record<string, TourMark>
}

/** What the practice sandbox of the tours changed, so that it can be undone. */
export interface PracticeLedger {
  version: 1
  startedAt: string
  nodesBefore: { present: boolean; value?: unknown }
  defaultsBefore: { providerId: string | null; modelId: string | null }
  providers?: string[]
}

export interface AppSettings {
  showMenuBarIcon: boolean
  disableAutoDownload: boolean
  showDockIcon: boolean
  enableWakelock: boolean
  enableNotifications: boolean
  spellcheckEnabled: boolean
  keyboardShortcuts: KeyboardShortcutMap
  externalMarlod: ExternalMarlod
  theme: 'light' | 'dark'
  useSystemTheme: boolean
  language: SettingsLanguage
  responseStyle: 'concise' | 'detailed'
  showPricing: boolean
  showLmStudioFleet: boolean
  seenAnnouncementIds: string[]
  edition?: 'local' | 'standard'
  veskTour?: LegacyTourMark
  veskTours?: TourMarks
  veskTourPractice?: PracticeLedger
  engineGlance?: GlancePrefs
  /** The focus-window accelerator of older versions. */
  globalShortcut?: string
}

export const defaultSettings: AppSettings = {
  showMenuBarIcon: true,
  disableAutoDownload: false,
  showDockIcon: true,
  enableWakelock: false,
  enableNotifications: true,
  spellcheckEnabled: true,
  keyboardShortcuts: DefaultKeyboardShortcuts,
  externalMarlod: { enabled: false, url: '', secret: '' },
  theme: 'light',
  useSystemTheme: true,
  language: 'system',
  responseStyle: 'concise',
  showPricing: true,
  showLmStudioFleet: false,
  seenAnnouncementIds: [],
}
