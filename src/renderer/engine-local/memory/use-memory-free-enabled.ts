import { useEffect, useState } from 'react'
import { MEMFREE_ENABLED, parseMemfreeEnabled } from '../../../shared/memory/memory-free-settings.ts'
import { acpReadConfig } from '../../engine/configuration/config.ts'

let cached: Promise<boolean> | undefined

export function resetMemoryFreeEnabled(): void {
  cached = undefined
}

function readEnabled(): Promise<boolean> {
  const read = acpReadConfig(MEMFREE_ENABLED).then(parseMemfreeEnabled, () => {
    if (cached === read) resetMemoryFreeEnabled()
    return false
  })
  return read
}

/** Whether "Free up memory" is offered. The page reads that once, for all its buttons. */
export function useMemoryFreeEnabled(): boolean {
  const [isEnabled, setEnabled] = useState(false)
  useEffect(() => {
    let isGone = false
    cached ??= readEnabled()
    void cached.then((flag) => isGone || setEnabled(flag))
    return () => {
      isGone = true
    }
  }, [])
  return isEnabled
}
