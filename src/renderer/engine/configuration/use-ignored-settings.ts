import { listOrEmpty } from '../../../shared/checks.ts'
import { useEngineTraits } from './use-engine-traits.ts'

/** What the last answer said, so that a control does not look usable for a moment at each visit. */
let lastKnown: readonly unknown[] = []

/** Tells the keys that the engine stores but does not act on. An engine that names none obeys them all. */
export function useIgnoredSettings(): (key: string) => boolean {
  const traits = useEngineTraits()
  if (traits) lastKnown = listOrEmpty(traits.ignoredSettings)
  const keys = lastKnown
  return (key) => keys.includes(key)
}
