import { tryParseJson } from '../../shared/parse-json.ts'

/**
 * Reads a value that the page has stored for its next start. The storage may be full or blocked, or contain invalid
 * data. None of that counts as an error.
 */
export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeStored(key: string, text: string | null) {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // Ignore the error, because the page also works without storage.
  }
}

/** Returns the stored value, or `fallback` if there is none or `fits` rejects it. */
export function readStoredJson<T>(key: string, fits: (value: unknown) => value is T, fallback: T): T {
  const value = tryParseJson(readStored(key) ?? '')
  return fits(value) ? value : fallback
}

export const writeStoredJson = (key: string, value: unknown) => writeStored(key, JSON.stringify(value))

/** Reads a value that this window keeps when it is reloaded, but not after it has closed. */
export function readStoredForWindow(key: string): string | null {
  try {
    return sessionStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeStoredForWindow(key: string, text: string) {
  try {
    sessionStorage.setItem(key, text)
  } catch {
    // Ignore the error, because the window also works without storage.
  }
}
