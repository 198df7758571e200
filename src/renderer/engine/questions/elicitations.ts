import type { ElicitationAnswer, ElicitationRequest } from '../../../shared/protocol/acp.ts'
import { createStore, type Store } from '../../stores/create-store.ts'
import { isEnding } from '../chat/chat-phase.ts'
import { chatSessionReader, chatSessionWriter } from '../chat/chat-session-store.ts'
import type { ElicitationStatus, PendingElicitation } from '../chat/fold-notices.ts'

export type { PendingElicitation }

/** The engine asks the person to fill in a form, and waits this long. */
const LIMIT_MS = 300_000

interface Waiting {
  elicitation: PendingElicitation
  answer: (answer: ElicitationAnswer) => void
  timer: ReturnType<typeof setTimeout>
  deadline: number
  /** What the person has put into its fields, by their names. */
  entered: Store<Readonly<Record<string, unknown>>>
}

const CANCEL: ElicitationAnswer = { action: 'cancel' }

/** In the order of their arrival. */
const store = createStore<readonly Waiting[]>([])

/** The forms that nobody filled in. */
const expired = new Set<string>()

const find = (elicitationId: string) => store.get().find(({ elicitation }) => elicitation.id === elicitationId)

/** How many milliseconds a form still waits: 0 when its time has run out, undefined when it ended otherwise. */
export function elicitationTimeLeft(elicitationId: string): number | undefined {
  if (expired.has(elicitationId)) return 0
  const found = find(elicitationId)
  return found && Math.max(0, found.deadline - Date.now())
}

/** What has been filled in is kept for as long as the form waits, whatever shows it meanwhile. */
export const enteredInto = (elicitationId: string) => find(elicitationId)?.entered

export async function handleElicitationRequest(request: ElicitationRequest): Promise<ElicitationAnswer> {
  const { mode, sessionId } = request
  if (mode !== 'form' || typeof sessionId !== 'string') return CANCEL
  // It had left before the engine heard that the turn is to end.
  if (isEnding(chatSessionReader.getSnapshot(sessionId))) return CANCEL
  const elicitation = { id: `acp_elicitation_${crypto.randomUUID()}`, sessionId, request }
  return new Promise((answer) => {
    const giveUp = () => {
      expired.add(elicitation.id)
      end(sessionId, elicitation.id, 'cancelled', CANCEL)
    }
    const timer = setTimeout(giveUp, LIMIT_MS)
    store.set([
      ...store.get(),
      { elicitation, answer, timer, deadline: Date.now() + LIMIT_MS, entered: createStore({}) },
    ])
    chatSessionWriter.applyElicitationRequest(elicitation)
  })
}

/** Ends one form, whose card then says how. False when it no longer waits. */
function end(sessionId: string, id: string, status: ElicitationStatus, answer: ElicitationAnswer): boolean {
  const found = store.get().find(({ elicitation }) => elicitation.id === id && elicitation.sessionId === sessionId)
  if (!found) return false
  clearTimeout(found.timer)
  store.set(store.get().filter((waiting) => waiting !== found))
  chatSessionWriter.setElicitationStatus(sessionId, id, status)
  chatSessionWriter.resolveUserInputRequest(sessionId, `elicitation:${id}`)
  found.answer(answer)
  return true
}

/** Without a content the person declines. False when the form no longer waits. */
export const submitElicitation = (sessionId: string, elicitationId: string, content: Record<string, unknown> | null) =>
  content
    ? end(sessionId, elicitationId, 'submitted', { action: 'accept', content })
    : end(sessionId, elicitationId, 'cancelled', CANCEL)

/** Whoever calls it takes care of the chat's state, and may have something to say to the engine first. */
export function cancelSessionElicitations(sessionId: string, first?: Promise<unknown>) {
  const ended = store.get().filter(({ elicitation }) => elicitation.sessionId === sessionId)
  if (ended.length === 0) return
  store.set(store.get().filter((waiting) => !ended.includes(waiting)))
  for (const { elicitation, answer, timer } of ended) {
    clearTimeout(timer)
    chatSessionWriter.setElicitationStatus(sessionId, elicitation.id, 'cancelled')
    if (first) void first.then(() => answer(CANCEL))
    else answer(CANCEL)
  }
}

export const listElicitationRequests = (): PendingElicitation[] => store.get().map(({ elicitation }) => elicitation)
export const subscribeElicitationRequests = store.subscribe

/** The connection is gone, and with it whoever asked. */
export function endElicitations() {
  for (const { sessionId, id } of listElicitationRequests()) end(sessionId, id, 'cancelled', CANCEL)
}
