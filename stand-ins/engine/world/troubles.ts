import type { EngineNotifications } from '../../../src/shared/protocol/engine-calls.ts'

/** Something about the engine's own files that the person has to know, in every window. */
export type Trouble = EngineNotifications['_marlo/unstable/notice']

/** By what it is about, for as long as it lasts. */
const troubles = new Map<string, Trouble>()
const listeners = new Set<(trouble: Trouble) => void>()

export const openTroubles = (): Trouble[] => [...troubles.values()]

/** Whether this process has anybody to tell. Those that only read a world have not. */
export const isHeard = () => listeners.size > 0

export function onTrouble(listener: (trouble: Trouble) => void) {
  listeners.add(listener)
}

/** Tells of it once. */
export function report(about: string, trouble: Trouble) {
  if (troubles.has(about)) return
  troubles.set(about, trouble)
  console.error(`${trouble.title}: ${trouble.message}`)
  for (const listener of listeners) listener(trouble)
}

/** It is over, and would be told of again. */
export const settle = (about: string) => void troubles.delete(about)
