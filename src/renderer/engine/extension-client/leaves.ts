import type { CuttingMethod } from '../../../shared/protocol/cutting-methods.ts'

declare const given: unique symbol

/** What the person, or the moment, allows. `serving/cut-guard/` gives it. */
export interface LeaveToCut {
  readonly [given]: true
}

/** A chat's own leave: the engine lets running answers finish before it loads a node for it. */
export interface ChatsLeave {
  sessionId: string
}

export type LeaveFor<M extends CuttingMethod> = M extends '_marlo/unstable/nodes/ensureServing'
  ? LeaveToCut | ChatsLeave
  : LeaveToCut
