import { useEffect, useState } from 'react'
import { isRecord } from '../../../shared/is-record.ts'
import { getInitializeResponse } from '../../engine/connection/engine-connection.ts'

/**
 * Where the engine keeps keys: in the system's own store for them, or in a file that only the person can read, of which
 * the engine tells.
 */
export type KeyStorage = 'system' | 'file'

export function useKeyStorage(): KeyStorage {
  const [storage, setStorage] = useState<KeyStorage>('system')
  useEffect(() => {
    getInitializeResponse().then(
      ({ vevevCapabilities }) => {
        const marlo = vevevCapabilities?._meta?.marlo
        if (isRecord(marlo) && 'keysInFile' in marlo) setStorage('file')
      },
      () => {},
    )
  }, [])
  return storage
}
