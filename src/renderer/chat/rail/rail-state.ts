import { isRecord } from '../../../shared/is-record.ts'
import { readStoredJson, writeStoredJson } from '../../stores/page-storage.ts'

const TABS = ['loop', 'changes', 'context'] as const
export type RailTabId = (typeof TABS)[number]

export interface SessionRailState {
  open: boolean
  tab: RailTabId
}

const CLOSED: SessionRailState = { open: false, tab: 'changes' }

const isRailState = (value: unknown): value is { tab: RailTabId; open: unknown } =>
  isRecord(value) && TABS.includes(value.tab as RailTabId)

const storageKey = (sessionId: string) => `marlo.sessionRail.${sessionId}`

export function readSessionRailState(sessionId: string): SessionRailState {
  const { open, tab } = readStoredJson(storageKey(sessionId), isRailState, CLOSED)
  return { open: open === true, tab }
}

export const writeSessionRailState = (sessionId: string, state: SessionRailState) =>
  writeStoredJson(storageKey(sessionId), state)
