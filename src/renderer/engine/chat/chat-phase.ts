import type { ChatState } from './chat-message.ts'

/** A turn that this window began, until its prompt has returned. */
interface OwnTurn {
  readonly attemptId: string
  /** What it wants to know from the person before it goes on: "permission:" or "elicitation:" and an id. */
  readonly questions: readonly string[]
}

/**
 * What this window does in a chat: one thing at a time. Only `nextPhase` leads from one to another, and whoever wants
 * to know something asks one of the questions below. Whether a prompt can go now depends on other windows too:
 * `isChatFree` in `engine/activity/turn-elsewhere.ts` says so.
 */
export type ChatPhase =
  | { readonly kind: 'resting' }
  /** The engine tells the conversation for the first time. */
  | { readonly kind: 'loading' }
  | { readonly kind: 'answering'; readonly turn: OwnTurn }
  /** The connection was lost, as by a computer that sleeps. The engine goes on with the turn, and nobody here hears it. */
  | { readonly kind: 'unheard'; readonly turn: OwnTurn }
  /** The turn was told to end, and has not yet. */
  | { readonly kind: 'stopping'; readonly turn: OwnTurn }
  /** The conversation is being cut at a message that was edited. A turn that waits there has to end first. */
  | { readonly kind: 'cutting'; readonly turn?: OwnTurn }

export type ChatStep =
  | { readonly type: 'load' | 'loaded' | 'cut' | 'cutFailed' }
  | { readonly type: 'prompt' | 'stop' | 'stopFailed' | 'lost' | 'regained' | 'returned'; readonly attemptId: string }
  | { readonly type: 'asked' | 'answered'; readonly question: string }

export const RESTING: ChatPhase = { kind: 'resting' }
export const LOADING: ChatPhase = { kind: 'loading' }

/** Gives the very same phase when the step means nothing in it, such as the late end of an older turn. */
export function nextPhase(phase: ChatPhase, step: ChatStep): ChatPhase {
  const { kind } = phase
  const turn = turnUnderWay({ phase })
  const isOfTurn = 'attemptId' in step && step.attemptId === turn?.attemptId
  switch (step.type) {
    case 'load':
      return kind === 'resting' ? LOADING : phase
    case 'loaded':
      return kind === 'loading' ? RESTING : phase
    case 'prompt':
      if (kind !== 'resting' && (kind !== 'cutting' || turn)) return phase
      return { kind: 'answering', turn: { attemptId: step.attemptId, questions: [] } }
    case 'asked':
      if (kind !== 'answering' || phase.turn.questions.includes(step.question)) return phase
      return { kind, turn: { ...phase.turn, questions: [...phase.turn.questions, step.question] } }
    case 'answered': {
      if (kind !== 'answering' || !phase.turn.questions.includes(step.question)) return phase
      const questions = phase.turn.questions.filter((question) => question !== step.question)
      return { kind, turn: { ...phase.turn, questions } }
    }
    case 'stop':
      return isOfTurn && isAnswering({ phase }) ? { kind: 'stopping', turn: turn! } : phase
    case 'stopFailed':
      return isOfTurn && !isAnswering({ phase }) ? { kind: 'answering', turn: turn! } : phase
    case 'lost':
      // What it still wants to know, it asks again.
      return isOfTurn && kind === 'answering' ? { kind: 'unheard', turn: { ...phase.turn, questions: [] } } : phase
    case 'regained':
      return isOfTurn && kind === 'unheard' ? { kind: 'answering', turn: phase.turn } : phase
    case 'returned':
      if (!isOfTurn) return phase
      return kind === 'cutting' ? { kind } : RESTING
    case 'cut':
      return canBeCut({ phase }) ? { kind: 'cutting', turn } : phase
    case 'cutFailed':
      return kind === 'cutting' && !turn ? RESTING : phase
  }
}

/** Whatever knows the phase of a chat: its snapshot in the store, and what its views see. */
interface Chat {
  readonly phase: ChatPhase
}

/** One that this window has not touched rests. */
const phaseOf = (chat: Chat | undefined) => chat?.phase ?? RESTING

/** How each phase looks to the person. Whoever adds one is asked for its line. */
const LOOKS: Record<ChatPhase['kind'], { state: ChatState; isAtWork: boolean }> = {
  resting: { state: 'idle', isAtWork: false },
  loading: { state: 'loadingConversation', isAtWork: false },
  answering: { state: 'streaming', isAtWork: true },
  unheard: { state: 'thinking', isAtWork: true },
  stopping: { state: 'idle', isAtWork: false },
  cutting: { state: 'thinking', isAtWork: true },
}

/** What the chat is said to do. For texts and marks only: one word can stand for several phases. */
export const chatStateOf = (chat: Chat | undefined): ChatState =>
  isAsking(chat) ? 'waitingForUserInput' : LOOKS[phaseOf(chat).kind].state

/** An answer comes, or is about to. A turn that was stopped is over for the person. */
export const isAtWork = (chat: Chat | undefined): boolean => LOOKS[phaseOf(chat).kind].isAtWork

/** This window does nothing in it. */
export const isAtRest = (chat: Chat | undefined): boolean => phaseOf(chat).kind === 'resting'

export const isLoading = (chat: Chat | undefined): boolean => phaseOf(chat).kind === 'loading'

/** A turn of this window runs, and can be stopped. */
export const isAnswering = (chat: Chat | undefined): boolean => phaseOf(chat).kind === 'answering' || isUnheard(chat)

/** That turn cannot be heard until the engine is reached again. */
export const isUnheard = (chat: Chat | undefined): boolean => phaseOf(chat).kind === 'unheard'

/** Whether the engine can tell the conversation once more: what it says now belongs to no turn that is heard here. */
export const canBeRetold = (chat: Chat | undefined): boolean => isAtRest(chat) || isUnheard(chat)

/** That turn waits for the person. */
export const isAsking = (chat: Chat | undefined): boolean =>
  isAnswering(chat) && turnUnderWay(chat)!.questions.length > 0

export const isStopping = (chat: Chat | undefined): boolean => phaseOf(chat).kind === 'stopping'

/** A turn of this window was told to end, and has not yet. What it still asks is nobody's to answer. */
export const isEnding = (chat: Chat | undefined): boolean =>
  isStopping(chat) || (isBeingCut(chat) && turnUnderWay(chat) !== undefined)

export const isBeingCut = (chat: Chat | undefined): boolean => phaseOf(chat).kind === 'cutting'

/** Whether a message can be edited in its place. A turn that waits for leave to use a tool gives way. */
export const canBeCut = (chat: Chat | undefined): boolean =>
  isAtRest(chat) ||
  (isAnswering(chat) && turnUnderWay(chat)!.questions.some((question) => question.startsWith('permission:')))

/** The turn of this window whose prompt has not returned, whether it goes on or is to end. */
export function turnUnderWay(chat: Chat | undefined): OwnTurn | undefined {
  const phase = phaseOf(chat)
  return 'turn' in phase ? phase.turn : undefined
}

interface HeardChat extends Chat {
  /** The turn that the engine tells of, whoever began it. */
  readonly activeRunId: string | null
}

/** A prompt has left, and the engine has not begun with it. */
export const isPromptOnItsWay = (chat: HeardChat): boolean =>
  turnUnderWay(chat) !== undefined && chat.activeRunId === null

/** Nobody does anything in it, as far as this window has heard. */
export const isQuiet = (chat: HeardChat): boolean => isAtRest(chat) && chat.activeRunId === null
