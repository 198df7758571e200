import type { CuttingMethod } from '../../../shared/protocol/cutting-methods.ts'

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
export interface ChatPermission {
  sessionId: string
}

export type PermissionFor<M extends CuttingMethod> = M extends '_marlo/unstable/nodes/ensureServing'
  ? InterruptPermit | ChatPermission
  : InterruptPermit
