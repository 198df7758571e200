import { useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import { acpReadConfig } from '../../../engine/configuration/config.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { useConfig } from '../../../foundation/config/config-provider.tsx'

const KEY = 'MARLO_AUTO_COMPACT_THRESHOLD'
/** The engine does not compact earlier by itself. */
const FLOOR_PERCENT = 80

const toPercent = (fraction: number) => Math.max(1, Math.round(fraction * 100))

/** How full the window is when the engine compacts a chat: of the person's choosing, or else by its own rule. */
export function useThreshold() {
  const { upsert } = useConfig()
  const { data: fraction, take } = useRead(['config', KEY], () => acpReadConfig(KEY), { onFocus: true })
  const [error, setError] = useState<string>()

  /** Whether it was stored. */
  const save = async (next: number) => {
    try {
      await upsert(KEY, next / 100)
    } catch (failure) {
      setError(errorText(failure, 'Unknown error'))
      return false
    }
    take(() => next / 100)
    setError(undefined)
    return true
  }

  const isSet = typeof fraction === 'number'
  return { percent: isSet ? toPercent(fraction) : FLOOR_PERCENT, isSet, error, save }
}
