import { anthropic } from './anthropic.ts'
import type { Endpoint } from './endpoint.ts'
import { openai } from './openai.ts'
import { plainSchema } from './plain-schema.ts'
import { ProviderFailure } from './provider-failure.ts'
import type { Manners, Message, Part, Question } from './question.ts'
import { asDialogue } from './transcript.ts'

/** What a question can do without, or with less of, and what a server says that does not take it. */
const optional: [member: string, refusal: RegExp, instead?: (endpoint: Endpoint) => unknown][] = [
  ['stream_options', /stream_options/],
  // Who has not shown who they are gets some models' answers only as a whole.
  ['stream', /to stream\b/, () => false],
  ['reasoning_effort', /reasoning.?effort/i],
  ['think', /think/i],
  ['thinking', /think/i],
  ['temperature', /temperature/i],
  ['max_tokens', /max_tokens/, ({ dialect }) => (dialect === anthropic ? 4096 : undefined)],
]

/** Who speaks after whom is a matter of taste, and the templates of some models know only two voices. */
const ON_ROLES = /\broles?\b.{0,60}(alternate|support)|(only|unexpected|unknown|invalid|expected last).{0,30}\brole/i

/** Some want a text beside every call of a tool, and others take none there. */
const NO_TEXT = /content\W+field must be a string|at least one content element/i
const TEXT_BESIDE_CALLS = /either content or tool_calls/i

/** Some were started without what tools need, and name the switch that is missing. */
const NO_TOOLS =
  /(not|n't|endpoints found that) support (tools?|function|tool.?(use|calling))|tools?.{0,30}((not|un)\s?support|requires)/i
/** Servers without eyes say so in many ways; some only that the content of a message must be a text. */
const ON_PICTURES = /(?<![-/\w])(image|vision|multi-?modal|mmproj)|content.{0,20} must be a string/i
/** Here others would be taken. */
const BAD_PICTURE =
  /exceed|too (large|big|many|small)|at most [1-9]|(not|could|unable|fail).{0,12} (process|load|decode|identify)|(in|a )valid (base64 )?image|(image|data|url).{0,20}invalid|appears to be|format|pixels|safety/i

/** What a model goes without: tools, the pictures of the person or of tools, a single picture, or less than it seems. */
export type LeftOut = 'tools' | 'user' | 'tool' | 'picture' | 'detail'

/** What one model refused in one chat, so that it is not asked in vain again. */
export interface Refused {
  /** Members of a question, with what it gets instead. */
  members: Map<string, unknown>
  /** How it wants to be spoken to. */
  manners: Partial<Manners>
  /** It takes only a person and a model who speak in turn. */
  isDialogue?: boolean
  /** All pictures of the person or of tools, or single ones by what they hold. */
  pictures: Set<string>
  /** How much it reads, when a question was longer and its server said so. */
  contextTokens?: number
}

/**
 * By the address of the questions, and then by chat: what a server says today may not hold tomorrow, so each new chat finds
 * out for itself. It is let go as well when the endpoint is saved or checked.
 */
const refusals = new Map<string, WeakMap<object, Map<string, Refused>>>()

export const forgetRefusals = ({ questions }: Endpoint) => refusals.delete(questions)

export function refusedIn(chat: object, { questions }: Endpoint, model: string): Refused {
  const chats = refusals.get(questions) ?? new WeakMap<object, Map<string, Refused>>()
  refusals.set(questions, chats)
  const models = chats.get(chat) ?? new Map<string, Refused>()
  chats.set(chat, models)
  const refused: Refused = models.get(model) ?? { members: new Map(), manners: {}, pictures: new Set() }
  models.set(model, refused)
  return refused
}

const picturesIn = (message: Message) =>
  message.role === 'assistant' ? [] : message.parts.flatMap((part) => (part.type === 'image' ? [part.data] : []))

interface Sent {
  body: object
  question: Question
  endpoint: Endpoint
}

/** Here a server quotes the question, which can hold any word. */
const QUOTED = /\binput(?:_value)?\W{1,4}[[{]/

/** Their reason is known, and it is not how a question is put. */
const CLEAR = ['auth', 'network', 'rate_limit', 'context_length', 'no_answer']
/** The server is busy, or too slow. */
const BUSY = [503, 504, 529]

/** Notes what a server turned a question away for. Answers what that was, or nothing when it cannot be helped. */
export function learnFrom(error: unknown, refused: Refused, { body, question, endpoint }: Sent): LeftOut | undefined {
  if (!(error instanceof ProviderFailure)) return
  const { kind, detail = '', status } = error.facts
  // So can a name.
  const said = [endpoint.name, question.model].reduce(
    (rest, name) => rest.replaceAll(name, ''),
    detail.split(QUOTED)[0]!,
  )
  const isTooMuch = status === 413 && !/token/i.test(said)
  if (CLEAR.includes(kind) && !isTooMuch) return
  const { members, manners } = refused
  const hasCalls = question.messages.some((message) => message.role === 'assistant' && message.calls.length > 0)
  if (hasCalls && !manners.textBesideCalls && (NO_TEXT.test(said) || TEXT_BESIDE_CALLS.test(said))) {
    manners.textBesideCalls = NO_TEXT.test(said) ? 'always' : 'never'
    return 'detail'
  }
  const shown = question.messages.filter((message) => picturesIn(message).length > 0)
  if (shown.length && (isTooMuch || ON_PICTURES.test(said))) {
    const isSingle = isTooMuch || BAD_PICTURE.test(said)
    const role = shown.some((message) => message.role === 'tool') ? 'tool' : 'user'
    // What was there before has been taken, and the largest is the likeliest.
    const [largest] = picturesIn(shown.at(-1)!).sort((a, b) => b.length - a.length)
    refused.pictures.add(isSingle ? largest! : role)
    return isSingle ? 'picture' : role
  }
  if (/reasoning_content/.test(said) && manners.returnsThoughts === undefined) {
    manners.returnsThoughts = !endpoint.returnsThoughts
    return 'detail'
  }
  if (/thought_signature/.test(said) && !manners.signsCalls) {
    manners.signsCalls = true
    return 'detail'
  }
  if (ON_ROLES.test(said) && !refused.isDialogue) {
    const isAfterTool = question.messages.some(({ role }) => role === 'tool') && endpoint.dialect === openai
    if (isAfterTool && !manners.answersTools) manners.answersTools = true
    else refused.isDialogue = true
    return 'detail'
  }
  const known =
    ['request', 'not_implemented'].includes(kind) &&
    optional.find(([member, refusal]) => member in body && !members.has(member) && refusal.test(said))
  if (known) {
    members.set(known[0], known[2]?.(endpoint))
    return 'detail'
  }
  if (!('tools' in body) || !NO_TOOLS.test(said)) return
  members.set('tools', undefined)
  return 'tools'
}

/** What is tried, one after the other, with a server that refuses a question for a reason that nobody knows. */
const plainer: ((known: Refused) => Partial<Refused>)[] = [
  ({ manners }) => ({ manners: { ...manners, isBare: true } }),
  ({ manners }) => ({ manners: { textBesideCalls: 'always', ...manners } }),
  () => ({ isDialogue: true }),
  ({ pictures }) => ({ pictures: new Set([...pictures, 'user', 'tool']) }),
]

/** One question and the forms in which it is put, until one is taken. */
export class Trial {
  /** The usual retries have failed. Then it may be the question at which a server fails. */
  hasWaited = false
  /** What is known of the model in this chat, or a copy of it with the form that is tried. */
  known: Refused
  readonly #refused: Refused
  #first: ProviderFailure | undefined
  #tried = 0

  constructor(refused: Refused) {
    this.#refused = refused
    this.known = refused
  }

  /** Turns to the next form that changes what is sent. Rejects with what went wrong when no form would help. */
  turnTo(error: unknown, write: (known: Refused) => object) {
    if (!(error instanceof ProviderFailure)) throw error
    const { kind, status = 0, isFinal } = error.facts
    const isServers = kind === 'server'
    if (status < 400 || isFinal || CLEAR.includes(kind) || BUSY.includes(status)) throw error
    if (isServers && !this.hasWaited) throw error
    if (!this.#first) {
      this.#first = error
      this.known = structuredClone(this.#refused)
      // The fault may pass by itself. One of the server's own has had the time to.
      if (!isServers) return
    }
    const before = JSON.stringify(write(this.known))
    while (this.#tried < plainer.length) {
      Object.assign(this.known, plainer[this.#tried++]!(this.known))
      if (JSON.stringify(write(this.known)) !== before) return
    }
    throw this.#first
  }

  /** The question was taken, and what that needed is known from now on. Answers the first refusal when it was the pictures. */
  settle(): ProviderFailure | undefined {
    const first = this.#first
    if (!first) return
    const { manners, isDialogue } = this.#refused
    const isWithoutPictures = this.#tried === plainer.length
    Object.assign(this.#refused, this.known)
    // Only the last form made a difference: what had been left out before it comes back.
    if (isWithoutPictures) Object.assign(this.#refused, { manners, isDialogue })
    else if (this.#tried > 1) this.#refused.manners.isBare = manners.isBare
    this.known = this.#refused
    this.#first = undefined
    this.#tried = 0
    return isWithoutPictures ? first : undefined
  }
}

const NOT_SEEN = { type: 'text' as const, text: '(A picture, which you cannot see.)' }

const bare = ({ tools, ...question }: Question): Question => ({
  ...question,
  tools: tools.map((tool) => ({ ...tool, inputSchema: plainSchema(tool.inputSchema) })),
  effort: undefined,
  temperature: undefined,
  outputTokens: undefined,
})

/** The question as its model takes it: without the tools and the pictures that it refused, and with the voices it knows. */
export function withoutRefused(asked: Question, { members, manners, pictures, isDialogue }: Refused): Question {
  const whole = isDialogue ? asDialogue(asked) : asked
  const question = manners.isBare ? bare(whole) : whole
  const partsFor = (role: string, parts: Part[]) =>
    parts.map((part) => (part.type === 'image' && (pictures.has(role) || pictures.has(part.data)) ? NOT_SEEN : part))
  return {
    ...question,
    tools: members.has('tools') ? [] : question.tools,
    messages: pictures.size
      ? question.messages.map((message) =>
          message.role === 'assistant' ? message : { ...message, parts: partsFor(message.role, message.parts) },
        )
      : question.messages,
  }
}
