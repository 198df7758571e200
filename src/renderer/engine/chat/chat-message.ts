import type { CompactionProgress } from '../../../shared/protocol/compaction.ts'
import type { ToolCallContent } from '../../../shared/protocol/content.ts'
import type { LastingYes, MessageInference, ProviderErrorInfo } from '../../../shared/protocol/engine-meta.ts'

/**
 * One entry of a conversation. Messages are replaced, never changed, so that whoever holds one can keep it, and a view
 * sees by identity what is new.
 */
export interface ChatMessage {
  /** Messages that stream without an id get theirs from a later piece. */
  readonly id?: string
  /** The results of tools travel in messages of the user. */
  readonly role: 'user' | 'assistant'
  /** Unix seconds. */
  readonly created: number
  /** Unix seconds at which its newest item began, when that is later. */
  readonly extended?: number
  readonly content: readonly MessageContent[]
  readonly metadata: MessageMetadata
}

export interface MessageMetadata {
  /** Shown to the person. */
  readonly userVisible: boolean
  /** Part of the agent's own conversation; notices of the page are not. */
  readonly vevevVisible: boolean
  /** Sent into a turn that was already running. */
  readonly steer?: true
  /** Who wrote a user message that the person did not type. */
  readonly sender?: 'overseer' | 'engine'
  readonly providerError?: ProviderErrorInfo
  /** Who wrote the answer, when the engine says so. */
  readonly inference?: MessageInference
  /** Its turn broke off here, and the person did not stop it. */
  readonly cutOff?: true
  /** The message opened this tick of a loop. */
  readonly loopTick?: { readonly loopId: string; readonly n: number; readonly messageId: string }
}

export type MessageContent =
  | TextContent
  | ImageContent
  | MediaContent
  | ThinkingContent
  | ToolRequestContent
  | ToolResponseContent
  | ActionRequiredContent
  | SystemNotificationContent

interface Extras {
  /** For whom the item is meant; without an audience it is for the person. */
  annotations?: Annotations
  _meta?: Record<string, unknown>
}

export interface Annotations {
  audience?: string[]
  priority?: number
  lastModified?: string
}

interface TextContent extends Extras {
  type: 'text'
  text: string
}

/** `data` is base64, here and in `media`. */
interface ImageContent extends Extras {
  type: 'image'
  data: string
  mimeType: string
}

export interface MediaContent {
  type: 'media'
  kind: 'audio' | 'video'
  data: string
  mimeType: string
  name?: string
  _meta?: Record<string, unknown>
}

export interface ThinkingContent {
  type: 'thinking'
  thinking: string
  signature: string
}

export interface ToolRequestContent {
  type: 'toolRequest'
  /** That of the tool call. */
  id: string
  toolCall: { status: 'success'; value: { name: string; arguments: Record<string, unknown> } }
  metadata?: ToolCallMetadata
  _meta?: Record<string, unknown>
}

export interface ToolResponseContent {
  type: 'toolResponse'
  /** That of the tool call which it answers. */
  id: string
  toolResult: { status: 'success'; value: ToolResultValue } | { status: 'error'; error: string }
  metadata?: ToolCallMetadata
}

interface ToolResultValue {
  content: ToolResultItem[]
  isError: false
  structuredContent?: unknown
  /** Names the app that the result opens, and the chat of the helper that worked on it. */
  _meta?: { ui?: { resourceUri: string }; extensionName?: string; toolName?: string; subagent_session_id?: string }
}

export type ToolResultItem =
  | ({ type: 'text'; text: string } & Extras)
  | ({ type: 'image'; data: string; mimeType: string } & Extras)
  | { type: 'audio'; data: string; mimeType: string; annotations?: Annotations }
  | ({
      type: 'resource_link'
      uri: string
      name: string
      description?: string
      mimeType?: string
      size?: number
      title?: string
    } & Extras)
  | ({ type: 'resource'; resource: ResultResource } & Extras)

/** Holds `text`, or `blob` in base64. */
export interface ResultResource {
  uri: string
  text?: string
  blob?: string
  mimeType?: string
  _meta?: Record<string, unknown>
}

export interface ToolCallMetadata {
  title?: string
  /** The model wrote the title for this very call. */
  titleFromModel?: true
  status?: string
  extensionName?: string
  kind?: string
  locations?: { path: string; line?: number | null }[]
  // Of responses only:
  rawOutput?: unknown
  content?: ToolCallContent[]
  /** Says that the call repeats an earlier one. */
  repeat?: string
  fileDiff?: Record<string, unknown>
}

export interface ToolConfirmation {
  actionType: 'toolConfirmation'
  /** That of the tool call. */
  id: string
  toolName: string
  arguments: Record<string, unknown>
  prompt?: string
  /** Absent where an engine does not tell. */
  lastingYes?: LastingYes
}

export interface Elicitation {
  actionType: 'elicitation'
  id: string
  message: string
  requested_schema: Record<string, unknown>
  isSubmitted?: boolean
  isCancelled?: boolean
}

/** A card that waits for the person. */
export interface ActionRequiredContent<Data = ToolConfirmation | Elicitation> {
  type: 'actionRequired'
  data: Data
}

export type CompactionNotice = CompactionProgress & { kind: 'compaction' }

export interface TurnStopped {
  kind: 'turnStopped'
  elapsedMs: number
  outputTokens?: number
}

export interface SystemNotificationContent {
  type: 'systemNotification'
  /** A line of the conversation, the passing line that says what the agent does, or the card about used-up credits. */
  notificationType: 'inlineMessage' | 'thinkingMessage' | 'creditsExhausted'
  msg: string
  /** `TurnStopped`, `CompactionNotice`, the tool calls that are being written, or `{ top_up_url }`. */
  data?: unknown
}

/** What an extension tells while its tool runs. */
export interface ToolCallNotification {
  type: 'Notification'
  /** That of the tool call. */
  request_id: string
  message: { method: string; params: Record<string, unknown> }
}

export interface TokenState {
  /** In the context now. */
  totalTokens: number
  accumulatedInputTokens: number
  accumulatedOutputTokens: number
  accumulatedTotalTokens: number
  accumulatedCost?: number | null
}

/** Every state but `idle` means that the chat is busy. */
export type ChatState =
  'idle' | 'thinking' | 'streaming' | 'waitingForUserInput' | 'compacting' | 'loadingConversation' | 'restartingVevev'

/** A conversation, oldest first. */
export type Messages = readonly ChatMessage[]
