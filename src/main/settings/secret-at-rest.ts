import { safeStorage } from 'electron'
import { isRecord } from '../../shared/is-record.ts'
import type { ExternalMarlod } from '../../shared/settings.ts'

/** Encrypts small secrets with a key that the operating system keeps for the person. */
export interface Keychain {
  encryptString(text: string): Buffer
  decryptString(encrypted: Buffer): string
}

/**
 * Without the person's wish the frame runs on a fixed built-in key, and it calls that encryption too. The mode of the
 * settings file protects more than such a key would.
 */
export function systemKeychain(): Keychain | undefined {
  if (process.env.MARLO_USE_KEYCHAIN !== '1') return undefined
  try {
    const isReal =
      safeStorage.isEncryptionAvailable() &&
      (process.platform !== 'linux' || !['basic_text', 'unknown'].includes(safeStorage.getSelectedStorageBackend()))
    return isReal ? safeStorage : undefined
  } catch {
    return undefined
  }
}

const decrypt = (encrypted: string, keychain?: Keychain): string | undefined => {
  try {
    return keychain?.decryptString(Buffer.from(encrypted, 'base64'))
  } catch {
    return undefined
  }
}

/** The external backend as its readers know it, from what the settings file holds. */
export function openBackend(stored: unknown, keychain = systemKeychain()): Partial<ExternalMarlod> {
  if (!isRecord(stored)) return {}
  const { encryptedSecret, ...backend } = stored
  return typeof encryptedSecret === 'string'
    ? { ...backend, secret: decrypt(encryptedSecret, keychain) ?? '' }
    : backend
}

/** What the settings file is to hold. A secret that nobody can read now and nobody replaces stays in it. */
export function sealBackend(backend: ExternalMarlod, stored: unknown, keychain = systemKeychain()): unknown {
  if (!isRecord(backend)) return backend
  const { secret = '', ...rest } = backend
  const encryptedSecret = isRecord(stored) && stored.encryptedSecret
  if (typeof encryptedSecret === 'string' && (decrypt(encryptedSecret, keychain) ?? '') === secret)
    return { ...rest, encryptedSecret }
  if (!secret || !keychain) return { ...rest, secret }
  try {
    return { ...rest, encryptedSecret: keychain.encryptString(secret).toString('base64') }
  } catch {
    return { ...rest, secret }
  }
}
