import type { PermissionAnswer, PermissionOption, PermissionRequest } from '../../../shared/protocol/acp.ts'
import { createStore } from '../../foundation/small/create-store.ts'
import { chatSessionWriter } from '../chat/chat-session-store.ts'

/** The engine asks whether a tool may run; the turn waits until the person has said so. */
export type PermissionDecision = 'allow_once' | 'always_allow' | 'deny_once' | 'always_deny' | 'cancel'

const kinds: Record<Exclude<PermissionDecision, 'cancel'>, PermissionOption['kind']> = {
  allow_once: 'allow_once',
  always_allow: 'allow_always',
  deny_once: 'reject_once',
  always_deny: 'reject_always',
}

interface Waiting {
  request: PermissionRequest
  answer: (answer: PermissionAnswer) => void
}

const CANCELLED: PermissionAnswer = { outcome: { outcome: 'cancelled' } }

const waiting = new Map<string, Waiting>()
const keyOf = (sessionId: string, toolCallId: string) => `${sessionId}\0${toolCallId}`

/** What was said about each call, until the engine asks about it again. */
const decisions = createStore<ReadonlyMap<string, PermissionDecision>>(new Map())

function remember(key: string, decision?: PermissionDecision) {
  const next = new Map(decisions.get())
  if (decision) next.set(key, decision)
  else if (!next.delete(key)) return
  decisions.set(next)
}

export const permissionDecision = (sessionId: string, toolCallId: string) =>
  decisions.get().get(keyOf(sessionId, toolCallId))
export const subscribePermissionDecisions = decisions.subscribe

export function handlePermissionRequest(request: PermissionRequest): Promise<PermissionAnswer> {
  const key = keyOf(request.sessionId, request.toolCall.toolCallId)
  waiting.get(key)?.answer(CANCELLED)
  remember(key)
  return new Promise((answer) => {
    waiting.set(key, { request, answer })
    chatSessionWriter.applyPermissionRequest(request)
  })
}

/** False when nothing waits for the answer any more. */
export function answerPermission(sessionId: string, toolCallId: string, decision: PermissionDecision): boolean {
  const key = keyOf(sessionId, toolCallId)
  const found = waiting.get(key)
  if (!found) return false
  waiting.delete(key)
  remember(key, decision)
  chatSessionWriter.resolveUserInputRequest(sessionId, `permission:${toolCallId}`)
  const option = decision !== 'cancel' && found.request.options.find(({ kind }) => kind === kinds[decision])
  found.answer(option ? { outcome: { outcome: 'selected', optionId: option.optionId } } : CANCELLED)
  return true
}

/** Whoever calls it takes care of the chat's state. */
export function cancelSessionPermissions(sessionId: string) {
  for (const [key, { request, answer }] of [...waiting]) {
    if (request.sessionId !== sessionId) continue
    waiting.delete(key)
    answer(CANCELLED)
  }
}

/** The connection is gone, and with it whoever asked. */
export function endPermissions() {
  for (const { request } of [...waiting.values()])
    answerPermission(request.sessionId, request.toolCall.toolCallId, 'cancel')
}
