import { isRecord } from '../../../src/shared/is-record.ts'
import type { ContentItem } from '../../../src/shared/protocol/content.ts'
import type { Entry } from '../world/conversation.ts'
import { type Message, type Part, type Question, textOf } from './question.ts'

/** What one tool call may add to every question that follows. */
const LONGEST_RESULT = 60_000

/** Names of tools as all providers take them. */
export const offeredName = (name: string) => name.replace(/[^\w-]+/g, '_').slice(0, 64)

/** What only the person is to see does not reach the model. */
const isForModel = ({ annotations }: ContentItem) => {
  const audience = isRecord(annotations) ? annotations.audience : undefined
  return !Array.isArray(audience) || audience.length === 0 || audience.includes('assistant')
}

function toPart(item: ContentItem): Part {
  const { type, data, mimeType, text, resource, uri, name } = item as Record<string, unknown>
  if (type === 'text') return { type, text: `${text}` }
  if (type === 'image') return { type, data: `${data}`, mimeType: `${mimeType}` }
  if (type === 'resource_link') return { type: 'text', text: `[${name}](${uri})` }
  if (isRecord(resource) && typeof resource.text === 'string')
    return { type: 'text', text: `${resource.uri}:\n${resource.text}` }
  return { type: 'text', text: `(Something of the kind ${mimeType ?? type}, which you cannot see.)` }
}

function shorten(text: string, longest: number): string {
  if (text.length <= longest) return text
  const [start, end] = [text.slice(0, longest / 4), text.slice((-longest * 3) / 4)]
  return `${start}\n… ${text.length - start.length - end.length} characters are left out here …\n${end}`
}

const shortened = (part: Part): Part =>
  part.type === 'text' ? { ...part, text: shorten(part.text, LONGEST_RESULT) } : part

/** Commands to the engine are not part of the conversation. */
const isCommand = (item: ContentItem) => item.type === 'text' && /^\s*\/(compact|clear)(?![\w-])/.test(`${item.text}`)

/** A prompt, and what came of it. */
interface Exchange {
  prompt: Entry[]
  answer: Entry[]
}

/** An error that stands where an answer would is no word of the model. */
const isFailure = ({ update }: Pick<Entry, 'update'>) =>
  isRecord(update._meta?.marlo) && Boolean(update._meta.marlo.providerError || update._meta.marlo.untaken)

/** Nothing was done for it, and it was answered with an error or not at all. */
const hasFailed = ({ answer }: Exchange) =>
  (answer.length === 0 || answer.some(isFailure)) && !answer.some(({ update }) => update.sessionUpdate === 'tool_call')

const wordsOfPrompt = ({ prompt }: Exchange) =>
  JSON.stringify(prompt.map(({ update }) => 'content' in update && update.content))

function exchangesIn(entries: readonly Entry[]): Exchange[] {
  const exchanges: Exchange[] = [{ prompt: [], answer: [] }]
  for (const entry of entries) {
    const { prompt, answer } = exchanges.at(-1)!
    if (entry.update.sessionUpdate !== 'user_message_chunk') answer.push(entry)
    else if (answer.length === 0 && prompt[0]?.messageId === entry.messageId) prompt.push(entry)
    else exchanges.push({ prompt: [entry], answer: [] })
  }
  return exchanges
}

const isSaidAgain = (exchange: Exchange, next: Exchange | undefined) =>
  next !== undefined && hasFailed(exchange) && wordsOfPrompt(exchange) === wordsOfPrompt(next)

const entriesOf = ({ prompt, answer }: Exchange) => [...prompt, ...answer]

/** Whoever sends a message again that failed has said it once. */
export const withoutFailedCopies = (entries: readonly Entry[]): Entry[] =>
  exchangesIn(entries).flatMap((exchange, i, all) => (isSaidAgain(exchange, all[i + 1]) ? [] : entriesOf(exchange)))

/** What failed right before a prompt that says the same again. */
export function failedCopyBefore(entries: readonly Entry[], promptId: string): Entry[] {
  const exchanges = exchangesIn(entries)
  const at = exchanges.findIndex(({ prompt }) => prompt[0]?.messageId === promptId)
  const before = exchanges[at - 1]
  return before && isSaidAgain(before, exchanges[at]) ? entriesOf(before) : []
}

type Kept = ReadonlyMap<string, unknown>

/** A conversation as a model reads it. `kept` holds what it wants back beside its calls, by the id of the first one. */
export function toMessages(entries: readonly Entry[], kept: Kept = new Map()): Message[] {
  const messages: Message[] = []
  const open = new Map<string, string>()
  /** Calls that never ended get a result too: no provider takes a question in which one is missing. */
  const settle = () => {
    for (const [callId, name] of open)
      messages.push({ role: 'tool', callId, name, failed: true, parts: [{ type: 'text', text: 'It was stopped.' }] })
    open.clear()
  }
  /** An answer of thoughts alone is none. The person's words before and after it are one message, as some models want. */
  const dropSilence = () => {
    const last = messages.at(-1)
    if (last?.role === 'assistant' && !last.text.trim() && last.calls.length === 0) messages.pop()
  }
  const answer = () => {
    const last = messages.at(-1)
    if (last?.role === 'assistant') return last
    settle()
    const fresh = { role: 'assistant' as const, text: '', thoughts: '', calls: [], kept: undefined as unknown }
    messages.push(fresh)
    return fresh as Extract<Message, { role: 'assistant' }>
  }

  for (const { update } of withoutFailedCopies(entries)) {
    const marlo = isRecord(update._meta?.marlo) ? update._meta.marlo : {}
    switch (update.sessionUpdate) {
      case 'user_message_chunk': {
        if (isCommand(update.content)) break
        settle()
        dropSilence()
        const last = messages.at(-1)
        const part = toPart(update.content)
        if (last?.role === 'user') last.parts.push(part)
        else messages.push({ role: 'user', parts: [part] })
        break
      }
      case 'vevev_thought_chunk':
        if (update.content.type === 'text') answer().thoughts += update.content.text
        break
      case 'vevev_message_chunk':
        if (update.content.type === 'text' && !isFailure({ update })) answer().text += update.content.text
        break
      case 'tool_call': {
        const name = offeredName(`${isRecord(marlo.toolCall) ? marlo.toolCall.toolName : update.title}`)
        const said = answer()
        if (said.calls.length === 0) said.kept = kept.get(update.toolCallId)
        said.calls.push({ id: update.toolCallId, name, input: isRecord(update.rawInput) ? update.rawInput : {} })
        open.set(update.toolCallId, name)
        break
      }
      case 'tool_call_update': {
        const { toolCallId: callId, status, content, rawOutput } = update
        const name = open.get(callId)
        if (name === undefined) break
        open.delete(callId)
        const parts = (content ?? []).flatMap((item) =>
          item.type === 'content' && isForModel(item.content as ContentItem)
            ? [toPart(item.content as ContentItem)]
            : [],
        )
        if (parts.length === 0 && rawOutput !== undefined)
          parts.push({ type: 'text', text: typeof rawOutput === 'string' ? rawOutput : JSON.stringify(rawOutput) })
        messages.push({ role: 'tool', callId, name, failed: status === 'failed', parts: parts.map(shortened) })
      }
    }
  }
  settle()
  dropSilence()
  return messages
}

/** The question of a person to a model, and nobody else: the instructions, the calls and their results are told in words. */
export function asDialogue({ system, messages, ...question }: Question): Question {
  const said: Message[] = []
  const hear = (parts: Part[]) => {
    const last = said.at(-1)
    if (last?.role === 'user') last.parts.push(...parts)
    else said.push({ role: 'user', parts: [...parts] })
  }
  if (system) hear([{ type: 'text', text: system }])
  for (const message of messages) {
    if (message.role === 'user') hear(message.parts)
    else if (message.role === 'tool') hear([{ type: 'text', text: `Result of ${message.name}:` }, ...message.parts])
    else {
      const { text, calls } = message
      if (text.trim() || calls.length === 0) said.push({ ...message, calls: [], kept: undefined })
      // A model that reads these among its own words writes the next one there, in place of a call.
      for (const { name, input } of calls)
        hear([{ type: 'text', text: `You have called ${name}: ${JSON.stringify(input)}` }])
    }
  }
  return { ...question, system: '', messages: said }
}

function wordsOf(message: Message): string {
  if (message.role === 'user') return `The person:\n${textOf(message.parts)}`
  if (message.role === 'tool') return `Result of ${message.name}:\n${textOf(message.parts).slice(0, 1500)}`
  const calls = message.calls.map(({ name, input }) => `It calls ${name}: ${JSON.stringify(input).slice(0, 1000)}`)
  return ['The agent:', message.text, ...calls].filter(Boolean).join('\n')
}

/** A conversation as one text: how it began, and as much of its end as fits. */
export function asText(messages: readonly Message[], longest: number): string {
  const [first = '', ...rest] = messages.map(wordsOf)
  const start = first.slice(0, longest / 4)
  const kept: string[] = []
  for (let room = longest - start.length; rest.length && room > 0; ) {
    const text = rest.pop()!.slice(0, longest / 4)
    room -= text.length
    if (room > 0) kept.unshift(text)
  }
  return [start, ...kept].join('\n\n')
}
