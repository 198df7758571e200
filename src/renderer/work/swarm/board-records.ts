import type { SwarmLane } from './lane-records.ts'
import type { PhaseTodoItem, PhaseTodoState } from './phase-records.ts'

export interface WorkBoardCard {
  id: string
  title: string
  summary?: string
  state: PhaseTodoState
  kind: 'build' | 'verify' | 'repair'
  detail?: string
  deps: string[]
  difficulty?: string
  files?: string[]
  description?: string
  judge?: PhaseTodoItem['judge']
  lane?: SwarmLane
  device?: string
  elapsedMs?: number
  attempts?: number
}

export interface WorkBoardModel {
  running: WorkBoardCard[]
  queued: WorkBoardCard[]
  done: WorkBoardCard[]
  addedByReplan: number
  stuck: string | null
}
