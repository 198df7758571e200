import { parsedJson } from '../../shared/parsed-json.ts'

/** What the page remembers between its starts. Storage can be full, blocked or hold anything; none of that is an error. */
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
    // The page works without its memory.
  }
}

/** The stored value, or the fallback when there is none that `fits`. */
export function readStoredJson<T>(key: string, fits: (value: unknown) => value is T, fallback: T): T {
  const value = parsedJson(readStored(key) ?? '')
  return fits(value) ? value : fallback
}

export const writeStoredJson = (key: string, value: unknown) => writeStored(key, JSON.stringify(value))

/** What one window remembers across a reload, and forgets when it closes. */
export function readSessionStored(key: string): string | null {
  try {
    return sessionStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeSessionStored(key: string, text: string) {
  try {
    sessionStorage.setItem(key, text)
  } catch {
    // The window works without its memory.
  }
}
