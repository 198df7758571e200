import type { PermissionRequest, SessionUpdateNotice } from '../../../shared/protocol/acp.ts'
import type { EngineSessionUpdate } from '../../../shared/protocol/engine-calls.ts'
import { fireAppEvent } from '../app-event.ts'
import type { SessionRecord } from '../sessions/session-record.ts'
import type { ChatMessage, ChatState, Messages, TokenState, ToolCallNotification } from './chat-message.ts'
import { datePrompt } from './date-prompt.ts'
import { markCutOff } from './fold-messages.ts'
import type { ElicitationStatus, PendingElicitation } from './fold-notices.ts'
import { SessionUpdateAdapter, type StoreEvent } from './session-update-adapter.ts'

/** What views see of a session. It is replaced at every change and never changes itself. */
export interface ChatSessionSnapshot {
  readonly session?: SessionRecord
  readonly messages: Messages
  readonly tokenState: TokenState
  /** Of the tools that run, or ran, in the current prompt. */
  readonly notifications: readonly ToolCallNotification[]
  readonly chatState: ChatState
  readonly sessionLoadError?: string
  readonly submitError?: string
  /** The prompt whose answer is awaited. */
  readonly activePromptAttemptId: string | null
  /** The engine's running turn. */
  readonly activeRunId: string | null
  /** The prompt that was stopped and has not returned yet. */
  readonly pendingCancelPromptAttemptId: string | null
}

type Mutable<T> = { -readonly [K in keyof T]: T[K] }

export interface SessionChatState extends Mutable<ChatSessionSnapshot> {
  /** The engine has begun a turn since the last prompt was sent. */
  isPromptTaken: boolean
  /** Puts back what a stop took away, when the stop could not be sent. */
  promptCancellationRestoreState: Pick<
    SessionChatState,
    'activeRunId' | 'chatState' | 'pendingUserInputRequestIds'
  > | null
  /** Questions to the person: "permission:" or "elicitation:" and an id. */
  pendingUserInputRequestIds: ReadonlySet<string>
  /** Steer messages that the engine has not echoed yet. */
  pendingLocalSteerMessageIds: ReadonlySet<string>
  adapter: SessionUpdateAdapter
}

export interface PromptInFlight {
  sessionId: string
  sessionName: string | null
}

export const NO_TOKENS: TokenState = {
  totalTokens: 0,
  accumulatedInputTokens: 0,
  accumulatedOutputTokens: 0,
  accumulatedTotalTokens: 0,
}

const emptyConversation = () => ({
  messages: [],
  notifications: [],
  tokenState: NO_TOKENS,
  activeRunId: null,
  pendingCancelPromptAttemptId: null,
  promptCancellationRestoreState: null,
  pendingUserInputRequestIds: new Set<string>(),
  pendingLocalSteerMessageIds: new Set<string>(),
  adapter: new SessionUpdateAdapter(),
})

const newState = (): SessionChatState => ({
  ...emptyConversation(),
  chatState: 'idle',
  activePromptAttemptId: null,
  isPromptTaken: false,
})

const snapshotOf = (state: SessionChatState): ChatSessionSnapshot => ({
  session: state.session,
  messages: state.messages,
  tokenState: state.tokenState,
  notifications: state.notifications,
  chatState: state.chatState,
  sessionLoadError: state.sessionLoadError,
  submitError: state.submitError,
  activePromptAttemptId: state.activePromptAttemptId,
  activeRunId: state.activeRunId,
  pendingCancelPromptAttemptId: state.pendingCancelPromptAttemptId,
})

const without = (ids: ReadonlySet<string>, id: string) => new Set([...ids].filter((known) => known !== id))

function takeMessages(state: SessionChatState, messages: Messages) {
  state.messages = messages
  if (state.pendingLocalSteerMessageIds.size === 0) return
  const present = messages.flatMap(({ id }) => (id && state.pendingLocalSteerMessageIds.has(id) ? id : []))
  state.pendingLocalSteerMessageIds = new Set(present)
}

/** Takes a list that did not come from the engine's updates; those that follow continue it. */
function replaceMessages(state: SessionChatState, messages: Messages): undefined {
  takeMessages(state, messages)
  const echoed = messages.flatMap(({ id, metadata, content: [first] }): [string, string][] => {
    const isEchoed = id && metadata.steer && !state.pendingLocalSteerMessageIds.has(id)
    return isEchoed && first?.type === 'text' ? [[id, first.text]] : []
  })
  state.adapter = new SessionUpdateAdapter(messages, new Map(echoed))
}

/** A steer message that the engine never took has not been part of the conversation. */
function dropUnconfirmedSteers(state: SessionChatState) {
  const unconfirmed = state.pendingLocalSteerMessageIds
  if (unconfirmed.size === 0) return
  state.pendingLocalSteerMessageIds = new Set()
  replaceMessages(
    state,
    state.messages.filter(({ id }) => !id || !unconfirmed.has(id)),
  )
}

export function applyStoreEvents(state: SessionChatState, events: readonly StoreEvent[]): undefined {
  for (const event of events) {
    switch (event.type) {
      case 'messages':
        takeMessages(state, event.messages)
        break
      case 'tokenState':
        state.tokenState = { ...state.tokenState, ...event.tokenState }
        break
      case 'sessionInfo':
        if (event.name !== undefined && state.session) state.session = { ...state.session, name: event.name }
        if (event.activeRunId !== undefined && event.activeRunId !== state.activeRunId) {
          fireAppEvent('session-activity-changed')
          state.activeRunId = event.activeRunId
          state.isPromptTaken ||= event.activeRunId !== null
        }
        break
      case 'localSteerConfirmed':
        state.pendingLocalSteerMessageIds = without(state.pendingLocalSteerMessageIds, event.messageId)
        break
      case 'notification':
        state.notifications = [...state.notifications, event.notification]
        break
      case 'imageGenerated':
        fireAppEvent('imagegen-image-created')
        break
      case 'voiceTakesChanged':
        fireAppEvent('voicegen-takes-changed')
        break
    }
  }
}

/** Every conversation that the page has touched. Nothing else keeps one. */
export class ChatSessionStore {
  readonly #states = new Map<string, SessionChatState>()
  readonly #snapshots = new Map<string, ChatSessionSnapshot>()
  readonly #listeners = new Map<string, Set<(snapshot: ChatSessionSnapshot) => void>>()
  readonly #anyListeners = new Set<() => void>()

  getSnapshot(sessionId: string): ChatSessionSnapshot | undefined {
    return this.#snapshots.get(sessionId)
  }

  subscribe(sessionId: string, listener: (snapshot: ChatSessionSnapshot) => void): () => void {
    const own: typeof listener = (snapshot) => listener(snapshot)
    const listeners = this.#listeners.get(sessionId) ?? new Set()
    this.#listeners.set(sessionId, listeners.add(own))
    return () => {
      if (listeners.delete(own) && listeners.size === 0) this.#listeners.delete(sessionId)
    }
  }

  subscribeAny(listener: () => void): () => void {
    const own = () => listener()
    this.#anyListeners.add(own)
    return () => {
      this.#anyListeners.delete(own)
    }
  }

  promptsInFlight(): PromptInFlight[] {
    return [...this.#states]
      .filter(([, { activePromptAttemptId }]) => activePromptAttemptId !== null)
      .map(([sessionId, { session }]) => ({ sessionId, sessionName: session?.name || null }))
  }

  setSessionMetadata(sessionId: string, session: SessionRecord) {
    return this.#change(sessionId, { session })
  }

  startSessionLoad(sessionId: string) {
    return this.#change(sessionId, {
      ...emptyConversation(),
      sessionLoadError: undefined,
      submitError: undefined,
      chatState: 'loadingConversation',
    })
  }

  finishSessionLoad(sessionId: string, session: SessionRecord) {
    return this.#change(sessionId, (state) => ({
      session,
      sessionLoadError: undefined,
      submitError: undefined,
      chatState: state.activePromptAttemptId === null ? 'idle' : 'streaming',
    }))
  }

  failSessionLoad(sessionId: string, sessionLoadError: string) {
    return this.#change(sessionId, { sessionLoadError, chatState: 'idle' })
  }

  /** What the engine has told of an open session once more. */
  takeRetold(sessionId: string, session: SessionRecord, messages: Messages) {
    return this.#change(sessionId, (state) => {
      if (messages !== state.messages) replaceMessages(state, messages)
      return { session }
    })
  }

  setMessages(sessionId: string, messages: Messages) {
    return this.#change(sessionId, (state) => replaceMessages(state, datePrompt(messages, state.messages)))
  }

  addPendingLocalSteerMessage(sessionId: string, message: ChatMessage) {
    return this.#change(sessionId, (state) => {
      const { id } = message
      if (!id || state.messages.some((known) => known.id === id)) return
      state.pendingLocalSteerMessageIds = new Set([...state.pendingLocalSteerMessageIds, id])
      replaceMessages(state, datePrompt([...state.messages, message], state.messages))
    })
  }

  markCutOff(sessionId: string) {
    return this.#change(sessionId, (state) => replaceMessages(state, markCutOff(state.messages)))
  }

  setChatState(sessionId: string, chatState: ChatState) {
    return this.#change(sessionId, { chatState })
  }

  applyAcpSessionNotification(notice: SessionUpdateNotice) {
    return this.#change(notice.sessionId, (state) => applyStoreEvents(state, state.adapter.apply(notice)))
  }

  applyAcpMarloSessionNotification(notice: EngineSessionUpdate) {
    return this.#change(notice.sessionId, (state) => applyStoreEvents(state, state.adapter.applyMarlo(notice)))
  }

  applyPermissionRequest(request: PermissionRequest) {
    return this.#change(request.sessionId, (state) => {
      applyStoreEvents(state, state.adapter.applyPermissionRequest(request))
      return this.#waiting(state, `permission:${request.toolCall.toolCallId}`)
    })
  }

  applyElicitationRequest(elicitation: PendingElicitation) {
    return this.#change(elicitation.sessionId, (state) => {
      applyStoreEvents(state, state.adapter.applyElicitationRequest(elicitation))
      return this.#waiting(state, `elicitation:${elicitation.id}`)
    })
  }

  #waiting(state: SessionChatState, key: string): Partial<SessionChatState> {
    const pendingUserInputRequestIds = new Set([...state.pendingUserInputRequestIds, key])
    return { pendingUserInputRequestIds, chatState: 'waitingForUserInput' }
  }

  setElicitationStatus(sessionId: string, elicitationId: string, status: ElicitationStatus) {
    const events = this.#states.get(sessionId)?.adapter.applyElicitationStatus(elicitationId, status)
    if (events?.length) return this.#change(sessionId, (state) => applyStoreEvents(state, events))
  }

  /** Forgets a question; the turn goes on when it was the last. */
  resolveUserInputRequest(sessionId: string, key: string) {
    const state = this.#states.get(sessionId)
    if (!state) return
    state.pendingUserInputRequestIds = without(state.pendingUserInputRequestIds, key)
    const goesOn = state.activePromptAttemptId !== null && state.chatState === 'waitingForUserInput'
    if (goesOn && state.pendingUserInputRequestIds.size === 0)
      return this.#change(sessionId, { chatState: 'streaming' })
  }

  startPromptAttempt(sessionId: string, attemptId: string) {
    return this.#change(sessionId, (state) => {
      dropUnconfirmedSteers(state)
      return {
        activePromptAttemptId: attemptId,
        activeRunId: null,
        isPromptTaken: false,
        pendingCancelPromptAttemptId: null,
        promptCancellationRestoreState: null,
        pendingUserInputRequestIds: new Set(),
        chatState: 'streaming',
        sessionLoadError: undefined,
        submitError: undefined,
        notifications: [],
      }
    })
  }

  startPromptCancellation(sessionId: string, attemptId: string) {
    if (!this.isCurrentPromptAttempt(sessionId, attemptId)) return
    return this.#change(sessionId, (state) => {
      const { activeRunId, chatState, pendingUserInputRequestIds } = state
      dropUnconfirmedSteers(state)
      return {
        promptCancellationRestoreState: { activeRunId, chatState, pendingUserInputRequestIds },
        activePromptAttemptId: null,
        activeRunId: null,
        pendingCancelPromptAttemptId: attemptId,
        pendingUserInputRequestIds: new Set(),
        chatState: 'idle',
      }
    })
  }

  clearPromptCancellation(sessionId: string, attemptId: string) {
    if (!this.#isCancelling(sessionId, attemptId)) return
    return this.#change(sessionId, { pendingCancelPromptAttemptId: null, promptCancellationRestoreState: null })
  }

  restorePromptCancellation(sessionId: string, attemptId: string) {
    const restored = this.#states.get(sessionId)?.promptCancellationRestoreState
    if (!restored || !this.#isCancelling(sessionId, attemptId)) return
    return this.#change(sessionId, {
      ...restored,
      activePromptAttemptId: attemptId,
      pendingCancelPromptAttemptId: null,
      promptCancellationRestoreState: null,
    })
  }

  /** Settles when the stopped prompt has returned. */
  async waitForPromptCancellation(sessionId: string, attemptId: string): Promise<void> {
    if (!this.#isCancelling(sessionId, attemptId)) return
    await new Promise<void>((resolve) => {
      const unsubscribe = this.subscribeAny(() => {
        if (this.#isCancelling(sessionId, attemptId)) return
        unsubscribe()
        resolve()
      })
    })
  }

  /** Whether it did: a late answer of an older attempt ends nothing. */
  finishPromptAttemptIfCurrent(sessionId: string, attemptId: string, submitError?: string): boolean {
    if (!this.isCurrentPromptAttempt(sessionId, attemptId)) return false
    this.#change(sessionId, (state) => {
      dropUnconfirmedSteers(state)
      return {
        activePromptAttemptId: null,
        activeRunId: null,
        pendingCancelPromptAttemptId: null,
        promptCancellationRestoreState: null,
        pendingUserInputRequestIds: new Set(),
        chatState: 'idle',
        submitError,
      }
    })
    return true
  }

  clearSubmitError(sessionId: string) {
    if (this.#states.get(sessionId)?.submitError !== undefined) this.#change(sessionId, { submitError: undefined })
  }

  isCurrentPromptAttempt(sessionId: string, attemptId: string): boolean {
    return this.#states.get(sessionId)?.activePromptAttemptId === attemptId
  }

  /** Whether the engine had the last prompt, and keeps it. */
  isPromptTaken(sessionId: string): boolean {
    return this.#states.get(sessionId)?.isPromptTaken === true
  }

  #isCancelling(sessionId: string, attemptId: string) {
    return this.#states.get(sessionId)?.pendingCancelPromptAttemptId === attemptId
  }

  deleteSnapshot(sessionId: string) {
    this.#states.delete(sessionId)
    this.#snapshots.delete(sessionId)
    for (const listener of [...this.#anyListeners]) listener()
  }

  /** Changes a session's state, made when this is its first change, and tells whoever follows it. */
  #change(
    sessionId: string,
    change: Partial<SessionChatState> | ((state: SessionChatState) => Partial<SessionChatState> | undefined),
  ): ChatSessionSnapshot {
    const state = this.#states.get(sessionId) ?? newState()
    this.#states.set(sessionId, state)
    Object.assign(state, typeof change === 'function' ? change(state) : change)
    const snapshot = snapshotOf(state)
    this.#snapshots.set(sessionId, snapshot)
    for (const listener of [...(this.#listeners.get(sessionId) ?? [])]) listener(snapshot)
    for (const listener of [...this.#anyListeners]) listener()
    return snapshot
  }
}

export const chatSessionStore = new ChatSessionStore()

export const chatSessionReader: Pick<ChatSessionStore, 'getSnapshot'> = chatSessionStore
export const chatSessionWriter: Omit<
  ChatSessionStore,
  'getSnapshot' | 'subscribe' | 'subscribeAny' | 'promptsInFlight'
> = chatSessionStore

/** Tells the running prompts at once, and again whenever they change. */
export function subscribePromptsInFlight(listener: (prompts: PromptInFlight[]) => void): () => void {
  let told: string | undefined
  const tell = () => {
    const prompts = chatSessionStore.promptsInFlight()
    const text = JSON.stringify(prompts)
    if (text === told) return
    told = text
    listener(prompts)
  }
  tell()
  return chatSessionStore.subscribeAny(tell)
}
