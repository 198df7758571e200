import type { SafeStorage } from 'electron'

const refuse = () => {
  throw new Error('This frame reaches no keychain.')
}

/** No keychain is at hand, so whoever asks keeps its secrets in a file of its own. */
export const safeStorage: Pick<
  SafeStorage,
  'isEncryptionAvailable' | 'getSelectedStorageBackend' | 'encryptString' | 'decryptString'
> = {
  isEncryptionAvailable: () => false,
  getSelectedStorageBackend: () => 'unknown',
  encryptString: refuse,
  decryptString: refuse,
}
