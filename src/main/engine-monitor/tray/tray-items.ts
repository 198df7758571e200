import type { EnginePhase } from '../../../shared/engine-status/engine-phase.ts'
import type { TrayEngineAction } from '../../../shared/engine-status/tray-actions.ts'

/** A row before it becomes an item of the menu. */
export type TrayItem =
  | { type: 'info'; label: string; phase?: EnginePhase; sessionId?: string }
  | { type: 'action'; label: string; action: TrayEngineAction; enabled: boolean }
  | { type: 'separator' }

export interface EngineTray {
  title: string
  phase: EnginePhase | null
  items: TrayItem[]
}

export const SEPARATOR: TrayItem = { type: 'separator' }

const cutAt = (most: number, text: string) => (text.length > most ? `${text.slice(0, most - 1)}…` : text)

/** For the engine's rows. */
export const cutTrayLabel = (text: string) => cutAt(80, text)
/** For lines that others have worded. */
export const trayLabel = (text: string) => cutAt(120, text.replace(/\s+/g, ' ').trim())

export const info = (label: string, phase?: EnginePhase | null): TrayItem => ({
  type: 'info',
  label,
  ...(phase && { phase }),
})

/** A row that holds a text from outside, which can be of any length. */
export const cutInfo = (label: string, phase?: EnginePhase | null) => info(cutTrayLabel(label), phase)

export const actionItem = (label: string, action: TrayEngineAction, enabled: boolean): TrayItem => ({
  type: 'action',
  label,
  action,
  enabled,
})

export const openProvidersItem = (canAct: boolean) => actionItem('Open Providers', 'open-providers', canAct)

type Missing = false | null | undefined | '' | 0

/** Leaves out what does not apply, so that a list can be written as it reads. */
export const present = <T>(...entries: (T | Missing)[]): T[] => entries.filter((entry): entry is T => Boolean(entry))
