import { anthropic } from './anthropic.ts'
import type { Endpoint } from './endpoint.ts'
import { ProviderFailure } from './provider-failure.ts'
import type { Question } from './question.ts'

/** What a question can do without, or with less of, and what a server says that does not take it. */
const optional: [member: string, refusal: RegExp, instead?: (endpoint: Endpoint) => unknown][] = [
  ['tools', /(not|n't) support (tools?|function|tool.?(use|calling))|tools?.{0,30}(not|un)\s?support/i],
  ['stream_options', /stream_options/],
  ['reasoning_effort', /reasoning.?effort/i],
  ['think', /think/i],
  ['thinking', /think/i],
  ['temperature', /temperature/i],
  ['max_tokens', /max_tokens/, ({ dialect }) => (dialect === anthropic ? 4096 : undefined)],
]

/** Stands among the refused members for the pictures in the messages. */
export const PICTURES = 'pictures'
/** Servers without eyes say so in many ways; some only that the content of a message must be a text. */
const NO_PICTURES = /image|vision|multi-?modal|mmproj|content.{0,20} must be a string/i

/** What one model refused in one chat, with what it gets instead, so that it is not asked in vain again. */
type Refused = Map<string, unknown>

/**
 * By chat: what a server says today may not hold tomorrow, so each new chat finds out for itself. It is let go as well when
 * the endpoint is saved or checked.
 */
let refusals = new WeakMap<object, Map<string, Refused>>()

export const forgetRefusals = () => {
  refusals = new WeakMap()
}

export function refusedIn(chat: object, endpoint: Endpoint, model: string): Refused {
  const known = refusals.get(chat) ?? new Map<string, Refused>()
  refusals.set(chat, known)
  const key = `${endpoint.questions} ${model}`
  const refused: Refused = known.get(key) ?? new Map()
  known.set(key, refused)
  return refused
}

const holdsPictures = ({ messages }: Question) =>
  messages.some((message) => message.role !== 'assistant' && message.parts.some(({ type }) => type === 'image'))

/** What a server turned the question away for, and what to put in its place; nothing when that cannot be helped. */
export function refusedMember(
  error: unknown,
  { body, question, endpoint }: { body: object; question: Question; endpoint: Endpoint },
): [member: string, instead: unknown] | undefined {
  if (!(error instanceof ProviderFailure)) return
  const { kind, detail = '' } = error.facts
  if (['auth', 'network', 'rate_limit', 'context_length'].includes(kind)) return
  if (holdsPictures(question) && NO_PICTURES.test(detail)) return [PICTURES, undefined]
  if (!['request', 'not_implemented'].includes(kind)) return
  const known = optional.find(([member, refusal]) => member in body && refusal.test(detail))
  return known && [known[0], known[2]?.(endpoint)]
}

const LEFT_OUT = { type: 'text' as const, text: '(A picture, which you cannot see.)' }

export const withoutPictures = (question: Question): Question => ({
  ...question,
  messages: question.messages.map((message) =>
    message.role === 'assistant'
      ? message
      : { ...message, parts: message.parts.map((part) => (part.type === 'image' ? LEFT_OUT : part)) },
  ),
})
