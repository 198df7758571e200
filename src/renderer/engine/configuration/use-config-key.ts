import { useRead } from '../reads/use-read.ts'
import { acpReadConfig } from './config.ts'

/** The person's own editor may have changed it, so focus reads it again. */
const readOf = (key: string) => [['config-key', key], () => acpReadConfig(key), { onFocus: true }] as const

/** A setting of the engine, as it is stored, for a screen that follows it. */
export const useConfigKey = (key: string) => useRead(...readOf(key))

/** Several of them, by names of the screen's own. `keys` is a constant, and `stored` is there once all are read. */
export function useConfigKeys<Name extends string>(keys: Readonly<Record<Name, string>>) {
  const names = Object.keys(keys) as Name[]
  // biome-ignore lint/correctness/useHookAtTopLevel: the names are the same at each call
  const reads = names.map((name) => useRead(...readOf(keys[name])))
  const isRead = reads.every(({ data }) => data !== undefined)
  const values = names.map((name, at) => [name, reads[at]!.data])
  return {
    stored: isRead ? (Object.fromEntries(values) as Record<Name, unknown>) : undefined,
    error: reads.find(({ error }) => error !== undefined)?.error,
    take: (name: Name, value: unknown) => reads[names.indexOf(name)]!.take(() => value),
  }
}
