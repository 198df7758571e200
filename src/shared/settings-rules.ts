import { z } from 'zod'
import { type AppSettings, SETTINGS_LANGUAGES } from './settings.ts'

/** Only these have a channel of their own. */
type SettingWithChannel = 'enableWakelock' | 'engineGlance'

/** The settings that pages may write. A new one that is missing here does not compile. */
const WRITABLE_SETTINGS: Record<Exclude<keyof AppSettings, SettingWithChannel>, true> = {
  showMenuBarIcon: true,
  showDockIcon: true,
  enableNotifications: true,
  spellcheckEnabled: true,
  externalMarlod: true,
  globalShortcut: true,
  keyboardShortcuts: true,
  theme: true,
  useSystemTheme: true,
  language: true,
  responseStyle: true,
  showPricing: true,
  showLmStudioFleet: true,
  seenAnnouncementIds: true,
  disableAutoDownload: true,
  edition: true,
  veskTour: true,
  veskTours: true,
  veskTourPractice: true,
}

const status = z.enum(['open', 'paused', 'done', 'skipped', 'interrupted'])
const step = z.string().max(40).optional()
const version = z.int().min(0)

const legacyTourMark = z.strictObject({ version, status, step })

const tourMarks = z.strictObject({
  version,
  disabled: z.boolean().optional(),
  tours: z.record(
    z.string().regex(/^[a-z][a-z0-9-]{0,39}$/),
    z.strictObject({ status, step, offered: z.boolean().optional() }),
  ),
})

const practiceLedger = z
  .strictObject({
    version: z.literal(1),
    startedAt: z.string(),
    nodesBefore: z.strictObject({ present: z.boolean(), value: z.unknown().optional() }),
    defaultsBefore: z.strictObject({ providerId: z.string().nullable(), modelId: z.string().nullable() }),
    providers: z.array(z.string().min(1).max(200)).max(8).optional(),
  })
  .refine((ledger) => JSON.stringify(ledger).length <= 512 * 1024)

/** Why a page may not store this value, or nothing when it may. */
export function settingRefusal(key: string, value: unknown): string | undefined {
  if (!Object.hasOwn(WRITABLE_SETTINGS, key)) return `Invalid setting key rejected: ${key}`
  if (key === 'language' && !SETTINGS_LANGUAGES.some((language) => language === value))
    return `Invalid language setting rejected: ${value}`
  if (key === 'veskTour' && !legacyTourMark.safeParse(value).success) return 'Invalid veskTour mark rejected'
  if (key === 'veskTours' && !tourMarks.safeParse(value).success) return 'Invalid veskTours mark rejected'
  if (key === 'veskTourPractice' && value !== null && !practiceLedger.safeParse(value).success)
    return 'Invalid veskTourPractice ledger rejected'
  return undefined
}
