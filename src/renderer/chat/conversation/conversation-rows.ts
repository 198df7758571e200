import type {
  ActionRequiredContent,
  ChatMessage,
  CompactionNotice,
  Messages,
  SystemNotificationContent,
  ToolCallNotification,
  ToolConfirmation,
} from '../../engine/chat/chat-message.ts'
import { isPageMessage } from '../../engine/chat/fold-notices.ts'
import type { ToolCallCardProps } from '../tool-calls/tool-call-card-props.ts'
import { toolChainRuns } from '../tool-calls/tool-chains.ts'
import { digestOf, isLiveStatusId } from './message-digest.ts'
import { stoppedTurnRecord } from './system-notice.ts'

/** A tool call with what the other messages say about it. */
export type CallFacts = Omit<ToolCallCardProps, 'sessionId' | 'append'>

/** What the rest of the conversation means for one answer. */
export interface AnswerFacts {
  readonly message: ChatMessage
  readonly isStreaming: boolean
  /** Nothing has followed it. */
  readonly isLast: boolean
  /** The prompt that it answers, when that can be sent again as it was. */
  readonly retryText?: string
  readonly calls: readonly CallFacts[]
  /** More steps of the same work follow it. */
  readonly isInnerStep: boolean
  /** The question about a tool call that the conversation does not show. */
  readonly confirmation?: ActionRequiredContent<ToolConfirmation>
}

interface RowPlace {
  readonly key: string
  /** That of its message in the conversation. */
  readonly index: number
  /** One of several steps of the same work. */
  readonly isStep: boolean
}

export type Row = RowPlace &
  (
    | { readonly kind: 'compaction'; readonly progress: CompactionNotice; readonly isLive: boolean }
    | { readonly kind: 'status'; readonly text: string }
    | { readonly kind: 'notice'; readonly notice: SystemNotificationContent }
    | { readonly kind: 'results' }
    | { readonly kind: 'user'; readonly message: ChatMessage; readonly opensConversation: boolean }
    | ({ readonly kind: 'answer' } & AnswerFacts)
  )

export interface Turn {
  isRunning: boolean
  notifications: ReadonlyMap<string, readonly ToolCallNotification[]>
}

/**
 * The conversation as rows. All that a row needs of other messages is worked out here, in one go, and a row that says
 * the same as `before` is the same object: while an answer streams, only its own row is drawn again.
 */
export function conversationRows(messages: Messages, turn: Turn, before: readonly Row[] = []): readonly Row[] {
  const context = readContext(messages, turn)
  const rows: Row[] = []
  let prompt: { text: string; hasImages: boolean } | undefined
  let turnNumber = 0
  let isOpen = false

  for (const [index, message] of messages.entries()) {
    const digest = digestOf(message)
    if (digest.prompt && !message.metadata.steer) turnNumber++
    if (digest.prompt?.text.trim()) prompt = digest.prompt
    if (!message.metadata.userVisible) continue

    const { id, created, role } = message
    const name = id ?? `msg-${index}-${created}`
    const place = { key: name, index, isStep: context.steps.has(index) }
    const { compaction, status, notice } = digest
    if (compaction)
      rows.push({
        ...place,
        key: `compaction-${name}`,
        kind: 'compaction',
        progress: compaction,
        isLive: isLiveStatusId(id),
      })
    else if (status) {
      if (turn.isRunning && index === messages.length - 1)
        rows.push({ ...place, key: `turn-status-${name}`, kind: 'status', text: status })
    } else if (notice) rows.push({ ...place, key: `notification-${name}`, kind: 'notice', notice })
    else if (digest.isResults) rows.push({ ...place, kind: 'results' })
    else if (role === 'user') {
      rows.push({ ...place, kind: 'user', message, opensConversation: !isOpen })
      isOpen = true
    } else
      rows.push({
        ...place,
        kind: 'answer',
        message,
        isStreaming: turn.isRunning && index === context.newest,
        isLast: index === context.last,
        retryText: prompt && !prompt.hasImages ? prompt.text : undefined,
        calls: callsOf(message, context, turnNumber),
        isInnerStep: context.steps.get(index) === 'inner',
        confirmation:
          digest.confirmation && !context.requested.has(digest.confirmation.data.id) ? digest.confirmation : undefined,
      })
  }
  return keepingWhatIsSame(rows, before)
}

type Context = ReturnType<typeof readContext>

function readContext(messages: Messages, { isRunning, notifications }: Turn) {
  const responses = new Map<string, CallFacts['toolResponse']>()
  const confirmations = new Map<string, ToolConfirmation>()
  const requested = new Set<string>()
  const stoppedTurns = new Set<number>()
  let turnNumber = 0
  for (const message of messages) {
    const digest = digestOf(message)
    if (digest.prompt && !message.metadata.steer) turnNumber++
    for (const { id } of digest.requests) requested.add(id)
    for (const response of digest.responses) responses.set(response.id, response)
    if (digest.confirmation) confirmations.set(digest.confirmation.data.id, digest.confirmation.data)
    if (digest.notice && stoppedTurnRecord(digest.notice)) stoppedTurns.add(turnNumber)
  }
  const steps = new Map<number, 'inner' | 'last'>()
  for (const run of toolChainRuns(messages))
    for (const index of run) steps.set(index, index === run.at(-1) ? 'last' : 'inner')
  return {
    responses,
    confirmations,
    requested,
    stoppedTurns,
    steps,
    notifications,
    /** The turn that runs, if one does. */
    runningTurn: isRunning ? turnNumber : undefined,
    /** What the page says of a turn is not part of the conversation itself. */
    newest: messages.findLastIndex((message) => !isPageMessage(message)),
    last: messages.findLastIndex((message) => message.metadata.userVisible && !digestOf(message).status),
  }
}

function callsOf(message: ChatMessage, context: Context, turnNumber: number): readonly CallFacts[] {
  const { requests } = digestOf(message)
  if (requests.length === 0) return NO_CALLS
  return requests.map((toolRequest): CallFacts => {
    const { id } = toolRequest
    const toolResponse = context.responses.get(id)
    const confirmation = context.confirmations.get(id)
    return {
      toolRequest,
      toolResponse,
      notifications: context.notifications.get(id),
      // A call without a result is at work for as long as its turn is, whatever has been said since.
      isStreamingMessage: context.runningTurn === turnNumber,
      isCancelledMessage: context.stoppedTurns.has(turnNumber),
      isPendingApproval: confirmation !== undefined && !toolResponse,
      confirmationContent: confirmation,
    }
  })
}

const NO_CALLS: readonly CallFacts[] = []

const keepingWhatIsSame = (rows: Row[], before: readonly Row[]): readonly Row[] => {
  const kept = rows.map((row, at) => (isSame(row, before[at]) ? before[at]! : row))
  return kept.length === before.length && kept.every((row, at) => row === before[at]) ? before : kept
}

/** Whether two records hold the same members, or lists of records that do. */
function isSame(a: object, b: object | undefined): boolean {
  if (!b) return false
  const names = Object.keys(a) as never[]
  if (names.length !== Object.keys(b).length) return false
  return names.every((name) => {
    const [left, right] = [a[name] as unknown, b[name] as unknown]
    if (left === right) return true
    return (
      name === 'calls' &&
      Array.isArray(left) &&
      Array.isArray(right) &&
      left.length === right.length &&
      left.every((item, at) => isSame(item, right[at]))
    )
  })
}
