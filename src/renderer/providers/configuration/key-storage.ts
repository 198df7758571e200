import { useEngineTraits } from '../../engine/configuration/use-engine-traits.ts'

/**
 * Where the engine keeps keys: in the system's own store for them, or in a file that only the person can read, of which
 * the engine tells.
 */
type KeyStorage = 'system' | 'file'

export const useKeyStorage = (): KeyStorage => ('keysInFile' in (useEngineTraits() ?? {}) ? 'file' : 'system')
