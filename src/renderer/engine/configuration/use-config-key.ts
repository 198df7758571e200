import { useRead } from '../reads/use-read.ts'
import { acpReadConfig } from './config.ts'

/** A setting of the engine, as it is stored, for a screen that follows it. */
export const useConfigKey = (key: string) =>
  // The person's own editor may have changed it.
  useRead(['config-key', key], () => acpReadConfig(key), { onFocus: true })
