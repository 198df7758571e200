import { isRecord } from '../../../src/shared/is-record.ts'
import type { ContentItem } from '../../../src/shared/protocol/content.ts'
import type { Entry } from '../world/conversation.ts'
import { type Message, type Part, textOf } from './question.ts'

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

const isSame = (a: readonly Part[], b: readonly Part[]) => JSON.stringify(a) === JSON.stringify(b)

type Kept = ReadonlyMap<string, unknown>

/** A conversation as a model reads it. `kept` holds what it wants back beside its calls, by the id of the first one. */
export function toMessages(entries: readonly Entry[], kept: Kept = new Map()): Message[] {
  const messages: Message[] = []
  const open = new Map<string, string>()
  /** The prompt that is being read, where its words begin among those that follow each other, and whether it failed. */
  let failed: Part[] = []
  let prompt = { id: '', start: 0, hasFailed: false }
  /** Calls that never ended get a result too: no provider takes a question in which one is missing. */
  const settle = () => {
    for (const [callId, name] of open)
      messages.push({ role: 'tool', callId, name, failed: true, parts: [{ type: 'text', text: 'It was stopped.' }] })
    open.clear()
  }
  const answer = () => {
    const last = messages.at(-1)
    if (last?.role === 'assistant') return last
    settle()
    const fresh = { role: 'assistant' as const, text: '', thoughts: '', calls: [], kept: undefined as unknown }
    messages.push(fresh)
    return fresh as Extract<Message, { role: 'assistant' }>
  }

  for (const { update, messageId } of entries) {
    const marlo = isRecord(update._meta?.marlo) ? update._meta.marlo : {}
    switch (update.sessionUpdate) {
      case 'user_message_chunk': {
        if (isCommand(update.content)) break
        settle()
        let last = messages.at(-1)
        if (last?.role !== 'user') {
          last = { role: 'user', parts: [] }
          messages.push(last)
        }
        if (messageId !== prompt.id) {
          failed = prompt.hasFailed ? last.parts.slice(prompt.start) : []
          prompt = { id: messageId, start: last.parts.length, hasFailed: false }
        }
        last.parts.push(toPart(update.content))
        // Whoever sends a message again that failed has said it once.
        if (failed.length && isSame(failed, last.parts.slice(prompt.start))) {
          prompt.start -= failed.length
          last.parts.splice(prompt.start, failed.length)
          failed = []
        }
        break
      }
      case 'vevev_thought_chunk':
        if (update.content.type === 'text') answer().thoughts += update.content.text
        break
      case 'vevev_message_chunk':
        if (marlo.providerError) prompt.hasFailed = true
        // A failure that ended an answer is no word of the model.
        if (update.content.type === 'text' && !marlo.providerError && !marlo.untaken)
          answer().text += update.content.text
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
  return messages.filter((message) => message.role !== 'assistant' || message.text.trim() || message.calls.length > 0)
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
