import { MEMFREE_ENABLED, parseMemfreeEnabled } from '../../../shared/memory/memory-free-settings.ts'
import { acpReadConfig } from '../../engine/configuration/config.ts'
import { useRead } from '../../engine/reads/use-read.ts'

/** Whether "Free up memory" is offered: not before that is known. */
export function useMemoryFreeEnabled(): boolean {
  const { data } = useRead(['memory-free', 'enabled'], async () =>
    parseMemfreeEnabled(await acpReadConfig(MEMFREE_ENABLED)),
  )
  return data ?? false
}
