import { useEffect, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import { useConfig } from '../../../foundation/config/config-provider.tsx'

const KEY = 'MARLO_AUTO_COMPACT_THRESHOLD'
/** The engine does not compact earlier by itself. */
const FLOOR_PERCENT = 80

const toPercent = (fraction: number) => Math.max(1, Math.round(fraction * 100))

/** How full the window is when the engine compacts a chat: of the person's choosing, or else by its own rule. */
export function useThreshold() {
  const { read, upsert } = useConfig()
  const [percent, setPercent] = useState(FLOOR_PERCENT)
  const [isSet, setIsSet] = useState(false)
  const [error, setError] = useState<string>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is read each time that it is shown
  useEffect(() => {
    let isCurrent = true
    void read(KEY).then((fraction) => {
      if (!isCurrent || typeof fraction !== 'number') return
      setPercent(toPercent(fraction))
      setIsSet(true)
    })
    return () => {
      isCurrent = false
    }
  }, [])

  /** Whether it was stored. */
  const save = async (next: number) => {
    try {
      await upsert(KEY, next / 100)
    } catch (failure) {
      setError(errorText(failure, 'Unknown error'))
      return false
    }
    setPercent(next)
    setIsSet(true)
    setError(undefined)
    return true
  }

  return { percent, isSet, error, save }
}
