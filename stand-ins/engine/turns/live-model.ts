import { isRecord } from '../../../src/shared/is-record.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import { isMemoryProposalsOn } from '../../../src/shared/stored-flag.ts'
import { splitToolName } from '../../../src/shared/tool-name.ts'
import { refused } from '../failures.ts'
import { anthropic } from '../models/anthropic.ts'
import { ask } from '../models/ask.ts'
import { practiceKey, reachable } from '../models/connections.ts'
import { type Endpoint, whyUnreachable } from '../models/endpoint.ts'
import { contextsOf, defaultModelOf, listingOf, UNKNOWN_CONTEXT } from '../models/inventory.ts'
import { ProviderFailure } from '../models/provider-failure.ts'
import type { Effort, Message, Question } from '../models/question.ts'
import { beginQuestion } from '../models/questions-under-way.ts'
import { type LeftOut, refusedIn, Trial, withoutRefused } from '../models/refusals.ts'
import { asText, toMessages } from '../models/transcript.ts'
import { createResponseCheck } from '../recipes/response-schema.ts'
import type { ChatServers } from '../tools/chat-servers.ts'
import { openToolbox, type Toolbox } from '../tools/toolbox.ts'
import { knownModel } from '../world/known-models.ts'
import { renderTemplate } from '../world/prompt-templates.ts'
import { isConfigured, keptOf, listProviders, type Provider } from '../world/providers.ts'
import type { World } from '../world/world.ts'
import { compact, PARTS } from './compaction.ts'
import { reviewForMemories } from './memory-review.ts'
import { pause } from './streaming.ts'
import { systemPrompt } from './system-prompt.ts'
import type { ProposedCall } from './tool-call.ts'
import type { Model, Turn } from './turn.ts'

/** A model behind a provider: it is asked, its tools are run, and it is asked again until it has finished. */
export const liveModel = (world: World, servers: ChatServers, providerId: string): Model => ({
  answer: async (turn) => {
    try {
      const provider = listProviders(world).find(({ id }) => id === providerId)
      if (!provider)
        throw failure(`The provider of this chat, “${providerId}”, is no longer there. Choose another model.`)
      await converse(world, servers, turn, { provider, model: turn.session.facts.model })
    } catch (error) {
      endWithFailure(turn, error)
    }
  },
})

/** Whom a turn asks. */
interface Asked {
  provider: Provider
  model: string | null
  /** Another can answer instead: a server that is busy is not waited for, and what is too long for one goes on whole. */
  hasNext?: boolean
}

/** Answers a turn, or rejects with what went wrong. */
export async function converse(world: World, servers: ChatServers, turn: Turn, asked: Asked) {
  const conversation = new Conversation(world, servers, asked, turn)
  try {
    await conversation.answer()
  } finally {
    conversation.rest()
  }
}

/** The conversation is more than the model reads. All that was said stands in the chat, and another can go on from there. */
export class TooLong extends ProviderFailure {}

export function endWithFailure(turn: Turn, error: unknown) {
  turn.signal.throwIfAborted()
  if (!(error instanceof ProviderFailure)) throw error
  const { isOutOfCredit, said, credit } = error.facts
  if (isOutOfCredit) throw refused(said, { reason: 'credits_exhausted', ...(credit && { url: credit }) })
  turn.fail(error.info)
}

interface Answer {
  calls: { name: string; input: string }[]
  kept?: unknown
  isEmpty: boolean
  reason?: string
}

const MOST_ROUNDS = 1000
const TELL_MS = 300
const SHORT_INPUT = 200
/** Waits before a question is asked again that a busy server did not take. */
const RETRIES_MS = [2000, 5000, 15_000]
const LONGEST_RETRY_MS = 120_000
/** What a picture costs, about. */
const PICTURE_TOKENS = 1500

class Conversation {
  readonly #world: World
  readonly #servers: ChatServers
  readonly #turn: Turn
  readonly #provider: Provider
  readonly #endpoint: Endpoint
  readonly #model: string
  readonly #hasNext: boolean
  /** What the model wants to see again, by the id of the call that came with it. */
  readonly #kept = new Map<string, unknown>()
  #toolbox: Toolbox = { tools: new Map(), extensions: [] }
  /** The person was told that an input is being written. */
  #isWriting = false
  /** The model has no question of this chat any more. */
  rest = () => {}
  /** Learned from what the provider counts. */
  #tokensPerCharacter = 0.28

  constructor(world: World, servers: ChatServers, { provider, model: chosen, hasNext = false }: Asked, turn: Turn) {
    const reason = whyUnreachable(provider)
    if (reason) throw failure(reason)
    if (!isConfigured(world, provider))
      throw failure(`${provider.name} is not set up. Do that under Providers.`, 'auth')
    if (practiceKey(world, provider))
      throw failure(`The key of ${provider.name} is only for practice. Enter a real one under Providers.`, 'auth')
    const model = chosen ?? defaultModelOf(world, provider)
    if (!model) throw failure(`No model of ${provider.name} is chosen. Choose one, then send your message again.`)
    this.#world = world
    this.#servers = servers
    this.#turn = turn
    this.#provider = provider
    this.#endpoint = reachable(world, provider)
    this.#model = model
    this.#hasNext = hasNext
    turn.answersAs(model)
    this.#work()
  }

  /** Its model is busy, but for the time in which tools run. */
  #work() {
    this.rest = beginQuestion({ provider: this.#provider.id, model: this.#model, chat: this.#turn.session.facts.id })
  }

  get #refused() {
    return refusedIn(this.#turn.session, this.#endpoint, this.#model)
  }

  get #knownLimit() {
    return this.#refused.contextTokens ?? contextsOf(this.#world, this.#provider)(this.#model)
  }

  get #contextLimit() {
    return this.#knownLimit || UNKNOWN_CONTEXT
  }

  async answer() {
    const turn = this.#turn
    const [, note] = /^\/compact(?![\w-])\s*([\s\S]*)$/.exec(turn.text) ?? []
    if (note !== undefined) {
      if (this.#isFull()) this.#passOn()
      await this.#compact('manual', note.trim())
      if (turn.takeSteers().length === 0) return
    }
    if (turn.text === '/clear') return turn.clearConversation()
    const isAskedAgain = createResponseCheck(turn)
    const most =
      turn.session.facts.recipe?.settings?.max_turns || Number(this.#world.setting('MARLO_MAX_TURNS')) || MOST_ROUNDS
    let opened: unknown
    for (let round = 1; ; round++) {
      turn.takeSteers()
      // A tool, or the person, can give the chat other extensions meanwhile.
      if (opened !== turn.session.facts.extensions) {
        opened = turn.session.facts.extensions
        this.#toolbox = await openToolbox(this.#world, this.#servers, turn)
      }
      await this.#makeRoom()
      const { calls, kept, isEmpty, reason } = await this.#ask()
      if (calls.length > 0) await this.#run(calls, kept, reason)
      else if (turn.takeSteers().length === 0) {
        if (isEmpty && (!turn.endsWithTool || isCutOff(reason))) throw this.#withoutAnswer(reason)
        // A file that cannot be read may well switch them off.
        if (!this.#world.config.problem && isMemoryProposalsOn(this.#world.setting('MARLO_MEMORY_PROPOSALS')))
          turn.review = () => reviewForMemories(this.#world, turn, this.#endpoint, this.#model)
        if (await isAskedAgain()) continue
        return this.#explain(reason)
      }
      if (round >= most)
        return turn.say(`I stopped after ${most} steps, the limit that is set for one answer. Shall I go on?`)
    }
  }

  /** The model has said nothing, whatever it thought. */
  #withoutAnswer(reason?: string): ProviderFailure {
    const [name, model] = [this.#endpoint.name, `“${this.#model}”`]
    if (isCutOff(reason)) {
      const said = `${model} wrote as much as it may at once, and had not come to its answer. Try again, or choose another model.`
      return new ProviderFailure({ kind: 'output_limit', said, transient: true })
    }
    if (isAgainstRules(reason)) {
      const said = `The rules of ${name} allow no answer here. Ask in other words, or choose another model.`
      return new ProviderFailure({ kind: 'no_answer', said })
    }
    const said = `${model} of ${name} answered nothing. Try again, or choose another model.`
    return new ProviderFailure({ kind: 'no_answer', said, transient: true })
  }

  /** Says why an answer ends before its end. */
  #explain(reason?: string) {
    const tell = (message: string) => this.#turn.tell({ type: 'notice', message })
    if (isCutOff(reason)) tell('The answer ends here because the model may not write more at once.')
    if (isAgainstRules(reason)) tell(`The rules of ${this.#endpoint.name} ended this answer.`)
  }

  #messages(before = Number.POSITIVE_INFINITY): Message[] {
    const { session } = this.#turn
    const { summary } = session.facts
    const entries = session.entries.filter(({ created }) => created < before)
    if (!summary?.text) return toMessages(entries, this.#kept)
    const text = `This conversation was longer; its beginning is summed up here.\n\n${summary.text}`
    const recent = toMessages(
      entries.filter(({ created }) => created > summary.from),
      this.#kept,
    )
    // Some models take only turns that alternate, so the summary and the next words of the person are one message.
    const [next, ...rest] = recent[0]?.role === 'user' ? recent : [GO_ON, ...recent]
    const parts = next?.role === 'user' ? next.parts : []
    return [{ role: 'user', parts: [{ type: 'text', text }, ...parts] }, ...rest]
  }

  #question(): Question {
    const { facts } = this.#turn.session
    const effort = facts.thinkingEffort ?? this.#world.setting('MARLO_THINKING_EFFORT')
    const fields = keptOf(this.#world).value.modelFields[`${this.#provider.id}/${this.#model}`]
    const temperature = facts.recipe?.settings?.temperature ?? fields?.temperature
    const listed = listingOf(this.#world, this.#provider.id)?.models.find(({ id }) => id === this.#model)
    const question: Question = {
      model: this.#model,
      system: systemPrompt(this.#world, this.#turn.session, this.#toolbox.extensions),
      messages: this.#messages(),
      tools: [...this.#toolbox.tools.values()],
      ...(isEffort(effort) && { effort }),
      ...(typeof temperature === 'number' && { temperature }),
      // Others write as much as they can unless they are told how much that is.
      ...(this.#endpoint.dialect === anthropic && {
        outputTokens: listed?.outputTokens ?? knownModel(this.#provider.id, this.#model)?.output,
      }),
    }
    // What does not reach the model takes no room there.
    return withoutRefused(question, this.#refused)
  }

  /** Asks once more when the server was busy, and with a summary when the conversation was too long. */
  async #ask(): Promise<Answer> {
    const turn = this.#turn
    let isShortened = false
    let trial = new Trial(this.#refused)
    for (let attempt = 0; ; attempt++) {
      const written = turn.outputTokens
      trial.hasWaited = attempt >= RETRIES_MS.length
      try {
        return await this.#listen(this.#question(), trial)
      } catch (error) {
        turn.signal.throwIfAborted()
        if (!(error instanceof ProviderFailure)) throw error
        const { kind, transient, isUnreachable, isSilent, said, contextTokens, retryAfterMs } = error.facts
        const hasSpoken = turn.outputTokens > written
        if (hasSpoken && kind !== 'no_answer') throw error
        if (kind === 'context_length' && contextTokens) this.#refused.contextTokens = contextTokens
        if (kind === 'context_length' && this.#hasNext)
          throw new TooLong({ ...error.facts, contextTokens: this.#contextLimit })
        if (kind === 'context_length' && !isShortened) {
          isShortened = await this.#compact('recovery')
          trial = new Trial(this.#refused)
          if (isShortened) continue
        }
        if (kind === 'context_length') throw this.#tooManyTools(error) ?? error
        if (this.#hasNext && turn.outputTokens === 0) throw error
        // Who names a short time may do so again and again.
        const wait = Math.max(retryAfterMs ?? 0, RETRIES_MS[attempt] ?? Number.POSITIVE_INFINITY)
        // A person sees to the network at once. Where nobody waits, it may be that the computer has just woken.
        const isInVain = isSilent || (isUnreachable && !turn.isOwnWork)
        if (!transient || isInVain || wait > LONGEST_RETRY_MS) throw error
        // What the limit is would fill the line, and passes.
        const [what] = said.split(kind === 'rate_limit' ? /[:.] / : '. ', 1)
        const tell = (when: string) => turn.tell({ type: 'progress', message: `${what}. I try again ${when}` })
        tell(`in ${Math.ceil(wait / 1000)} s`)
        await pause(turn, wait)
        tell('now')
        if (hasSpoken) turn.addForModel(UNREADABLE)
      }
    }
  }

  /** A short conversation is not what fills a small model: the tools that come with each question do. */
  #tooManyTools({ facts }: ProviderFailure): ProviderFailure | undefined {
    const question = this.#question()
    if (lengthOf({ ...question, tools: [] }) > lengthOf(question) / 2) return
    const sizes = new Map<string, number>()
    for (const tool of question.tools) {
      const [extension] = splitToolName(tool.name)
      sizes.set(extension, (sizes.get(extension) ?? 0) + JSON.stringify(tool).length)
    }
    const largest = [...sizes].sort(([, a], [, b]) => b - a).slice(0, 3)
    const names = largest.map(([extension]) => `“${extension}”`).join(', ')
    const said = `The tools of the extensions fill what “${this.#model}” can read, most of all those of ${names}. Take some out of this chat, or choose a model that reads more.`
    return new ProviderFailure({ ...facts, kind: 'request', said })
  }

  /** Passes the answer on as it comes. */
  async #listen(question: Question, trial: Trial): Promise<Answer> {
    const turn = this.#turn
    const calls: Answer['calls'] = []
    const answer: Answer = { calls, isEmpty: true }
    const characters = lengthOf(question)
    const usage = { input: 0, output: 0 }
    let written = 0
    let toldAt = 0
    const leftOut = (what: LeftOut, { facts }: ProviderFailure) => {
      const message = LEFT_OUT[what]?.(question.model, facts.said)
      if (message) turn.note(message)
    }
    const count = () =>
      turn.count({
        input: usage.input || Math.ceil(characters * this.#tokensPerCharacter),
        output: usage.output || Math.ceil(written * this.#tokensPerCharacter),
      })
    try {
      for await (const piece of ask(this.#endpoint, question, { signal: turn.signal, trial, leftOut })) {
        if (piece.type === 'model') turn.resolvesTo(piece.name)
        else if (piece.type === 'text' && piece.text) {
          turn.say(piece.text)
          answer.isEmpty &&= !piece.text.trim()
          written += piece.text.length
        } else if (piece.type === 'thought' && piece.text) {
          turn.think(piece.text)
          written += piece.text.length
        } else if (piece.type === 'call') {
          calls[piece.index] ??= { name: '', input: '' }
          const call = calls[piece.index]!
          call.name ||= piece.name ?? ''
          call.input += piece.input ?? ''
          written += piece.input?.length ?? 0
          if (call.input.length > SHORT_INPUT && Date.now() - toldAt > TELL_MS) {
            toldAt = Date.now()
            this.#tellWriting(call)
          }
        } else if (piece.type === 'kept') answer.kept = piece.value
        else if (piece.type === 'end') answer.reason ??= piece.reason
        else if (piece.type === 'usage') {
          usage.input = piece.input ?? usage.input
          usage.output = piece.output ?? usage.output
        }
      }
    } catch (error) {
      // What the model had read until it was stopped is in its context all the same.
      if (turn.signal.aborted) count()
      throw error
    }
    if (usage.input) this.#tokensPerCharacter = usage.input / characters
    if (usage.input + usage.output > this.#contextLimit) this.#refused.contextTokens = undefined
    count()
    answer.calls = calls.filter(Boolean)
    return answer
  }

  /** A long input takes a while to write; meanwhile the person sees for which tool it is. */
  #tellWriting({ name, input }: Answer['calls'][number]) {
    this.#isWriting = true
    const message = `Preparing ${titleOf(name)} · ${input.length.toLocaleString('en')} characters`
    this.#turn.tell({ type: 'progress', message })
  }

  async #run(calls: Answer['calls'], kept: unknown, reason?: string) {
    const turn = this.#turn
    const proposed = calls.map(({ name, input: text }) => {
      const tools = [...this.#toolbox.tools.values()]
      const tool = this.#toolbox.tools.get(name) ?? tools.find((known) => known.name.endsWith(`__${name}`))
      const input = readInput(text)
      return { tool, input, call: turn.proposeTool(tool?.use(input ?? {}) ?? { name, input }) }
    })
    if (kept !== undefined) this.#kept.set(proposed[0]!.call.id, kept)
    this.rest()
    const waiting: ProposedCall[] = proposed.map(({ call }) => call)
    const beside: Promise<unknown>[] = []
    try {
      for (const { tool, input, call } of proposed) {
        if (!tool?.runsBesideOthers) await Promise.all(beside)
        turn.signal.throwIfAborted()
        waiting.shift()
        if (this.#isWriting) turn.tell({ type: 'progress', message: `Using ${titleOf(tool?.name ?? '')}` })
        this.#isWriting = false
        if (!tool) call.drop('There is no such tool.')
        else if (!input) call.drop(isCutOff(reason) ? CUT_OFF : 'The input of this call is no valid JSON.')
        else {
          const now = tool.use(input)
          const done = call.run((notify) => tool.run(now.input ?? input, notify), now)
          // A call rejects only when the turn was stopped, which is looked at below.
          if (tool.runsBesideOthers) beside.push(done.catch(() => {}))
          else await done
        }
      }
      await Promise.all(beside)
      turn.signal.throwIfAborted()
    } finally {
      for (const call of waiting) call.drop('It was stopped.')
    }
    this.#work()
  }

  /** Compacts before the conversation fills what the model can read, unless another may take it whole. */
  async #makeRoom() {
    if (!this.#isFull()) return
    if (this.#hasNext) this.#passOn()
    else await this.#compact('auto')
  }

  /** Where nobody says how much the model reads, it is asked to find out. */
  #passOn() {
    const contextTokens = this.#knownLimit
    if (!this.#hasNext || !contextTokens) return
    const said = `The conversation fills what “${this.#model}” can read.`
    throw new TooLong({ kind: 'context_length', said, contextTokens })
  }

  #isFull(): boolean {
    const limit = this.#contextLimit
    const share = Number(this.#world.setting('MARLO_AUTO_COMPACT_THRESHOLD'))
    // Without a setting, the next answer and the result of a tool still have to fit.
    const most = share > 0 ? limit * share : limit - Math.min(limit / 4, 20_000)
    const question = this.#question()
    const tokens = (messages: Message[]) => lengthOf({ ...question, messages }) * this.#tokensPerCharacter
    const isWorthIt = tokens(question.messages) - tokens([]) > limit / 4
    return isWorthIt && tokens(question.messages) > most
  }

  #compact(trigger: 'manual' | 'auto' | 'recovery', note?: string) {
    const turn = this.#turn
    const { entries, facts } = turn.session
    // A prompt that nobody has answered yet stays as it is.
    const prompt = entries.find(({ messageId }) => messageId === turn.promptId)
    const isUnanswered = trigger !== 'manual' && entries.at(-1)?.messageId === prompt?.messageId
    const before = isUnanswered ? prompt!.created : Number.POSITIVE_INFINITY
    const since = facts.summary?.from ?? 0
    if (!entries.some(({ created }) => created > since && created < before)) return Promise.resolve(false)
    return compact(turn, {
      trigger,
      note,
      before,
      contextLimit: this.#contextLimit,
      write: (wanted, tell) => this.#sumUp(before, wanted, tell),
    })
  }

  async #sumUp(before: number, note: string | undefined, tell: (soFar: string) => void): Promise<string> {
    const longest = Math.floor((this.#contextLimit * 0.6) / this.#tokensPerCharacter)
    const text = asText(this.#messages(before), longest)
    if (!text) throw new Error('There is nothing to sum up yet')
    const question: Question = {
      model: this.#model,
      system: renderTemplate(this.#world, 'compaction', { note, parts: PARTS }),
      messages: [{ role: 'user', parts: [{ type: 'text', text }] }],
      tools: [],
    }
    let summary = ''
    for await (const piece of ask(this.#endpoint, question, { signal: this.#turn.signal, chat: this.#turn.session })) {
      if (piece.type !== 'text') continue
      summary += piece.text
      tell(summary)
    }
    return summary
  }
}

/** What the person has to know of what a model refused. */
const LEFT_OUT: Partial<Record<LeftOut, (model: string, said: string) => string>> = {
  tools: (model) => `“${model}” cannot use tools, so it can only talk.`,
  user: (model) => `“${model}” does not take the pictures of this chat, so it answers without them.`,
  tool: (model) => `“${model}” does not take the pictures that tools show, so it answers without them.`,
  picture: (model, said) => `“${model}” answers without a picture that was not taken. ${said}`,
}

const GO_ON: Message = { role: 'user', parts: [{ type: 'text', text: 'Go on with the work from here.' }] }
const UNREADABLE = 'Your last call could not be read. Write it again.'
const CUT_OFF = 'The answer reached its longest before this call was complete. Write less at once.'

const isCutOff = (reason = '') => /length|max_tokens|context/.test(reason)
const isAgainstRules = (reason = '') => /filter|refusal|safety|sensitive/.test(reason)

const failure = (said: string, kind: 'auth' | 'execution' = 'execution') => new ProviderFailure({ kind, said })

const isEffort = (value: unknown): value is Effort =>
  typeof value === 'string' && ['off', 'low', 'medium', 'high', 'max'].includes(value)

/** The tool of a full name, in words. */
const titleOf = (name: string) => splitToolName(name)[1].replaceAll('_', ' ')

/** A call without input comes with an empty text. */
function readInput(text: string): Record<string, unknown> | undefined {
  const input = parsedJson(text.trim() || '{}')
  return isRecord(input) ? input : undefined
}

/** Characters of a question; a picture counts as the words that it costs as much as. */
function lengthOf({ system: words, messages, tools }: Question): number {
  const text = JSON.stringify([words, messages, tools], (_key, value) =>
    isRecord(value) && value.type === 'image' ? ' '.repeat(PICTURE_TOKENS * 4) : value,
  )
  return text.length
}
