import type { PermissionAnswer, PermissionOption, PermissionRequest } from '../../../shared/protocol/acp.ts'
import { createStore } from '../../stores/create-store.ts'
import { isEnding } from '../chat/chat-phase.ts'
import { chatSessionReader, chatSessionWriter } from '../chat/chat-session-store.ts'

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

/** What was said about each call that the engine asked about, or who still waits for it. */
type Standing = Waiting | PermissionDecision

const store = createStore<ReadonlyMap<string, Standing>>(new Map())
const keyOf = (sessionId: string, toolCallId: string) => `${sessionId}\0${toolCallId}`
const isWaiting = (standing?: Standing): standing is Waiting => typeof standing === 'object'

function change(key: string, standing?: Standing) {
  const next = new Map(store.get())
  if (standing) next.set(key, standing)
  else next.delete(key)
  store.set(next)
}

/** A call without a standing is one that the engine no longer asks about, and that nobody decided on. */
export function permissionStanding(sessionId: string, toolCallId: string): PermissionDecision | 'waiting' | undefined {
  const standing = store.get().get(keyOf(sessionId, toolCallId))
  return isWaiting(standing) ? 'waiting' : standing
}
export const subscribePermissions = store.subscribe

/** In the order of their arrival. */
export const listPermissionRequests = (): PermissionRequest[] =>
  [...store.get().values()].filter(isWaiting).map(({ request }) => request)

export async function handlePermissionRequest(request: PermissionRequest): Promise<PermissionAnswer> {
  // It had left before the engine heard that the turn is to end.
  if (isEnding(chatSessionReader.getSnapshot(request.sessionId))) return CANCELLED
  const key = keyOf(request.sessionId, request.toolCall.toolCallId)
  const older = store.get().get(key)
  if (isWaiting(older)) older.answer(CANCELLED)
  return new Promise((answer) => {
    change(key, { request, answer })
    chatSessionWriter.applyPermissionRequest(request)
  })
}

/** Ends one question, with the person's word or without it. False when nothing waits for the answer any more. */
function end(sessionId: string, toolCallId: string, answer: PermissionAnswer, decision?: PermissionDecision): boolean {
  const key = keyOf(sessionId, toolCallId)
  const found = store.get().get(key)
  if (!isWaiting(found)) return false
  change(key, decision)
  chatSessionWriter.resolveUserInputRequest(sessionId, `permission:${toolCallId}`)
  found.answer(answer)
  return true
}

export function answerPermission(sessionId: string, toolCallId: string, decision: PermissionDecision): boolean {
  const found = store.get().get(keyOf(sessionId, toolCallId))
  const options = isWaiting(found) && decision !== 'cancel' ? found.request.options : []
  const option = options.find(({ kind }) => kind === kinds[decision as keyof typeof kinds])
  const answer = option ? { outcome: { outcome: 'selected' as const, optionId: option.optionId } } : CANCELLED
  return end(sessionId, toolCallId, answer, decision)
}

export function cancelSessionPermissions(sessionId: string, first?: Promise<unknown>) {
  for (const [key, standing] of store.get()) {
    if (!isWaiting(standing) || standing.request.sessionId !== sessionId) continue
    change(key)
    if (first) void first.then(() => standing.answer(CANCELLED))
    else standing.answer(CANCELLED)
  }
}

/** The connection is gone, and with it whoever asked. */
export function endPermissions() {
  for (const { sessionId, toolCall } of listPermissionRequests()) end(sessionId, toolCall.toolCallId, CANCELLED)
}
