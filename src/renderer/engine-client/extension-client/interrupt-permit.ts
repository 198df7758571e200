import type { InterruptingMethod } from '../../../shared/protocol/interrupting-methods.ts'

declare const given: unique symbol

/**
 * Permission to interrupt running answers. It's issued by `serving/interrupt-guard/` if the user has agreed, or if no
 * answer is running.
 */
export interface InterruptPermit {
  readonly [given]: true
}

/**
 * The only permission that chats need. They don't interrupt anything, because the engine lets running answers finish
 * before it loads a node for a chat.
 */
export interface ChatPermit {
  sessionId: string
}

export type PermitFor<M extends InterruptingMethod> = M extends '_marlo/unstable/nodes/ensureServing'
  ? InterruptPermit | ChatPermit
  : InterruptPermit
