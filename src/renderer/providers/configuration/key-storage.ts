import { useEffect, useState } from 'react'
import { readEngineTraits } from '../../engine/connection/read-engine-traits.ts'

/**
 * Where the engine keeps keys: in the system's own store for them, or in a file that only the person can read, of which
 * the engine tells.
 */
export type KeyStorage = 'system' | 'file'

export function useKeyStorage(): KeyStorage {
  const [storage, setStorage] = useState<KeyStorage>('system')
  useEffect(() => {
    readEngineTraits().then(
      (traits) => 'keysInFile' in traits && setStorage('file'),
      () => {},
    )
  }, [])
  return storage
}
