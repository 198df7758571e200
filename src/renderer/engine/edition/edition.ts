import { ASSISTANT_DISPLAY_NAME } from '../../../shared/product.ts'
import { writeStored } from '../../stores/page-storage.ts'

/** "local" puts the person's own machines first. */
export type Edition = 'local' | 'standard'

const EDITION_TITLES: Record<Edition, string> = { local: ASSISTANT_DISPLAY_NAME, standard: ASSISTANT_DISPLAY_NAME }

const STORAGE_KEY = 'edition'

/** The edition in which the page was last, so that it starts in the right one. */
export function readStoredEdition(): Edition {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'standard' ? 'standard' : 'local'
  } catch {
    return 'standard'
  }
}

export const persistStoredEdition = (edition: Edition) => writeStored(STORAGE_KEY, edition)

/** Marks the page. A title that a screen has set stays. */
export function applyEdition(edition: Edition) {
  document.documentElement.classList.toggle('local-edition', edition === 'local')
  if (['', ...Object.values(EDITION_TITLES)].includes(document.title)) document.title = EDITION_TITLES[edition]
}

/** What a stored setting means, whatever it holds. */
export const deriveEdition = (saved: unknown): Edition =>
  typeof saved === 'string' && saved.trim().toLowerCase() === 'standard' ? 'standard' : 'local'
