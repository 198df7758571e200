import { isRecord } from '../../../src/shared/is-record.ts'
import type { Dialect, Message, Part, Piece } from './question.ts'
import { textOf } from './question.ts'

const toPart = (part: Part) =>
  part.type === 'text' ? part : { type: 'image_url', image_url: { url: `data:${part.mimeType};base64,${part.data}` } }
const isPicture = (part: Part) => part.type === 'image'
const contentOf = (parts: Part[]) => (parts.some(isPicture) ? parts.map(toPart) : textOf(parts))

function toMessages(messages: readonly Message[], returnsThoughts: boolean) {
  const written: Record<string, unknown>[] = []
  // Results of tools hold only text here, so their pictures follow in a message of their own.
  let pictures: Part[] = []
  const showPictures = () => {
    if (pictures.length) written.push({ role: 'user', content: pictures.map(toPart) })
    pictures = []
  }
  for (const message of messages) {
    if (message.role === 'tool') {
      written.push({ role: 'tool', tool_call_id: message.callId, content: textOf(message.parts) })
      const shown = message.parts.filter(isPicture)
      if (shown.length) pictures.push({ type: 'text', text: `What ${message.name} shows:` }, ...shown)
      continue
    }
    showPictures()
    if (message.role === 'user') {
      written.push({ role: 'user', content: contentOf(message.parts) })
      continue
    }
    const { text, thoughts, calls, kept } = message
    const extras = Array.isArray(kept) ? kept : []
    written.push({
      role: 'assistant',
      ...((text || !calls.length) && { content: text }),
      ...(returnsThoughts && thoughts && { reasoning_content: thoughts }),
      ...(calls.length && {
        tool_calls: calls.map(({ id, name, input }, i) => ({
          id,
          type: 'function',
          function: { name, arguments: JSON.stringify(input) },
          ...(extras[i] && { extra_content: extras[i] }),
        })),
      }),
    })
  }
  showPictures()
  return written
}

const efforts = { off: 'none', low: 'low', medium: 'medium', high: 'high', max: 'high' }

/** Content is a text, or for some servers a list in which thoughts stand beside texts. */
function* readContent(content: unknown): Iterable<Piece> {
  if (typeof content === 'string') yield { type: 'text', text: content }
  else if (Array.isArray(content)) {
    for (const item of content.filter(isRecord)) {
      if (item.type === 'text') yield { type: 'text', text: String(item.text ?? '') }
      else if (Array.isArray(item.thinking))
        for (const { text } of item.thinking.filter(isRecord)) yield { type: 'thought', text: String(text ?? '') }
    }
  }
}

const count = (value: unknown) => (typeof value === 'number' ? value : undefined)

export const openai: Dialect = {
  body: ({ model, system, messages, tools, effort, temperature, outputTokens }, { isStreaming, returnsThoughts }) => ({
    model,
    messages: [...(system ? [{ role: 'system', content: system }] : []), ...toMessages(messages, returnsThoughts)],
    ...(tools.length && {
      tools: tools.map(({ name, description, inputSchema }) => ({
        type: 'function',
        function: { name, description, parameters: inputSchema },
      })),
    }),
    ...(effort && { reasoning_effort: efforts[effort] }),
    ...(temperature !== undefined && { temperature }),
    ...(outputTokens && { max_tokens: outputTokens }),
    stream: isStreaming,
    ...(isStreaming && { stream_options: { include_usage: true } }),
  }),

  reader: () => {
    const extras: unknown[] = []
    return function* (message) {
      const { usage, choices } = message
      const [choice] = Array.isArray(choices) ? choices.filter(isRecord) : []
      const said = choice?.delta ?? choice?.message
      if (isRecord(said)) {
        const thought = said.reasoning_content ?? said.reasoning
        if (typeof thought === 'string') yield { type: 'thought', text: thought }
        yield* readContent(said.content)
        const calls = Array.isArray(said.tool_calls) ? said.tool_calls.filter(isRecord) : []
        for (const [i, call] of calls.entries()) {
          const { name, arguments: input } = isRecord(call.function) ? call.function : {}
          const index = count(call.index) ?? i
          yield {
            type: 'call',
            index,
            ...(typeof name === 'string' && name && { name }),
            ...(input !== undefined &&
              input !== null && { input: isRecord(input) ? JSON.stringify(input) : `${input}` }),
          }
          if (call.extra_content) {
            extras[index] = call.extra_content
            yield { type: 'kept', value: extras }
          }
        }
      }
      if (isRecord(usage)) {
        yield { type: 'usage', input: count(usage.prompt_tokens), output: count(usage.completion_tokens) }
      }
      if (typeof choice?.finish_reason === 'string') yield { type: 'end', reason: choice.finish_reason }
    }
  },

  models: ({ data, models }) => {
    const listed = [data, models].find(Array.isArray) ?? []
    return listed.filter(isRecord).flatMap((model) => {
      const id = model.id ?? model.name
      const { n_ctx } = isRecord(model.meta) ? model.meta : {}
      const { max_completion_tokens } = isRecord(model.top_provider) ? model.top_provider : {}
      const contextTokens = [model.context_length, model.max_context_length, model.max_model_len, n_ctx].find(count)
      // Some servers name their models by a path of which only the end counts.
      return typeof id === 'string'
        ? [
            {
              id: id.replace(/^models\//, ''),
              contextTokens: count(contextTokens),
              outputTokens: count(max_completion_tokens),
            },
          ]
        : []
    })
  },
}
