import type { IncomingHttpHeaders } from 'node:http'
import { isRecord } from '../../../src/shared/is-record.ts'
import type { ProviderErrorInfo } from '../../../src/shared/protocol/engine-meta.ts'
import { formatDurationShort } from '../../../src/shared/time/durations.ts'
import type { Endpoint } from './endpoint.ts'

type Kind =
  | 'request'
  | 'auth'
  | 'rate_limit'
  | 'server'
  | 'network'
  | 'context_length'
  | 'not_implemented'
  | 'endpoint_not_found'
  | 'execution'
  | 'no_answer'
  | 'output_limit'

interface Facts {
  kind: Kind
  /** A sentence for the person: what happened, in the provider's words, and what to do about it. */
  said: string
  /** What a person who looks for the cause wants to see. */
  detail?: string
  status?: number
  /** The same question may be answered a moment later. */
  transient?: boolean
  /** It is about the account, the model or rules for content, and no other form of the question would be taken. */
  isFinal?: boolean
  retryAfterMs?: number
  isOutOfCredit?: boolean
  /** Where credit is bought. */
  credit?: string
  /** Nothing was there to ask, so that asking again at once is in vain. */
  isUnreachable?: boolean
  /** The address on this computer at which no server runs. */
  offAt?: string
  /** The server's own limit, when it names one. */
  contextTokens?: number
}

/** A question that a provider did not answer. */
export class ProviderFailure extends Error {
  override name = 'ProviderFailure'
  readonly facts: Facts

  constructor(facts: Facts) {
    super(facts.said)
    this.facts = facts
  }

  get info(): ProviderErrorInfo {
    const { kind, transient = false, said, detail = said } = this.facts
    return { class: kind, transient, said, detail }
  }
}

const LONGEST_DETAIL = 2000

/** The text without the keys that went out with the question: servers like to quote them. */
export function withoutSecrets(text: string, secrets: readonly string[]): string {
  const longestFirst = secrets.filter((secret) => secret.length > 3).sort((a, b) => b.length - a.length)
  return longestFirst.reduce((rest, secret) => rest.replaceAll(secret, '••••••••'), text)
}

/** What the server says, wherever in its answer it says so. */
function wordsIn(answer: unknown): string {
  if (typeof answer === 'string') {
    const text = answer.trim()
    if (/^[{[]/.test(text)) {
      try {
        return wordsIn(JSON.parse(text))
      } catch {}
    }
    return text.startsWith('<') ? '' : text.replace(/\s+/g, ' ').slice(0, 300)
  }
  if (Array.isArray(answer)) return wordsIn(answer[0])
  if (!isRecord(answer)) return ''
  // A broker tells here what the provider behind it said.
  const { raw } = isRecord(answer.metadata) ? answer.metadata : {}
  const found = [raw, answer.error, answer.errors, answer.message, answer.msg, answer.detail].map(wordsIn)
  return found.find(Boolean) ?? ''
}

const TOO_LONG =
  /context (length|window|size)|maximum (context|prompt|input|model|sequence) len|(prompt|input|request|messages?)\b((?!image).){0,40}(too long|too large)|exceeds?.{0,40}(context|token)|too many tokens|length of the messages/i
/** Where servers name how much their model reads. */
const LIMITS = [
  /> ?(\d{4,8})/,
  /(\d{4,8}) maximum/,
  /(?:maximum|limit|available|context (?:size|length)|n_ctx)\D{0,40}(\d{4,8})/i,
]
const NO_CREDIT = /insufficient.{0,10}(quota|credit|balance|funds)|credit balance|out of credit/i
/** The one limit by the minute that no waiting helps: a single question is more than a minute allows. */
const OVER_LIMIT = /request too large/i
/** The model wrote a call that its own server cannot read. */
const BAD_CALL = /tool_use_failed|failed to call a function/i
const NO_MODEL =
  /model.{0,80}(not (exist|found|available|supported)|does not exist|unknown|invalid|no access)|(unknown|invalid|no such|access to) (the )?model/is

const UNITS = { ms: 1, s: 1000, m: 60_000, h: 3_600_000 }
const WAIT =
  /(?:retry|try again|wait)(?: in| after| for|delay\W+)? ?((?:[\d.]+ ?(?:ms|[smh]|seconds?|minutes?|hours?)(?![a-z]) ?)+)/i

/** How long to wait, as the headers say it or else the text, such as "retry in 28.5s" or "try again in 1m30s". */
function delayOf(headers: IncomingHttpHeaders, text: string): number | undefined {
  const after = headers['retry-after'] ?? ''
  const named = [Number(headers['retry-after-ms']), Number(after) * 1000, Date.parse(after) - Date.now()]
  const written = WAIT.exec(text)?.[1] ?? ''
  let inText = 0
  for (const [, count, unit] of written.toLowerCase().matchAll(/([\d.]+) ?(ms|[smh])/g))
    inText += Number(count) * UNITS[unit as keyof typeof UNITS]
  return [...named, inText].find((ms) => ms > 0)
}

interface Refusal {
  status: number
  text: string
  address: string
  model?: string
  headers?: IncomingHttpHeaders
}

/** What it means that a server answered a question with this status, or said so in the middle of its answer. */
export function refusalOf(
  endpoint: Endpoint,
  { status, text, address, model = '', headers = {} }: Refusal,
): ProviderFailure {
  const { name, secrets, hasKey } = endpoint
  const clean = withoutSecrets(text, secrets)
  const words = wordsIn(clean).replace(/[.\s]+$/, '')
  // Two companies can say one sentence and mean different things by it, so the codes are read as well.
  const codes = [...clean.matchAll(/"(?:code|type)\\*": *\\*"(\w+)/g)].map(([, code]) => code)
  const told = [...codes, words].join(' ')
  const detail = `${name} answered with status ${status}${clean.trim() && `: ${clean.trim()}`}`.slice(0, LONGEST_DETAIL)
  const quoted = words && `: ${words}`
  const failure = (kind: Kind, said: string, more: Partial<Facts> = {}) =>
    new ProviderFailure({ kind, said, detail, status, ...more })

  if (status === 402 || NO_CREDIT.test(told))
    return failure('rate_limit', `The credit with ${name} is used up${quoted}. Add some there, then try again.`, {
      isOutOfCredit: true,
      credit: endpoint.credit,
    })
  if (status === 429 && !OVER_LIMIT.test(words)) {
    const retryAfterMs = delayOf(headers, clean)
    // Who says how long has said all that helps: the rest may speak of plans and bills.
    const [why, wait] = retryAfterMs ? ['', formatDurationShort(Math.ceil(retryAfterMs / 1000))] : [quoted, 'a little']
    const said = `${name} limits how often it can be asked${why}. Wait ${wait}, then try again.`
    return failure('rate_limit', said, { transient: true, retryAfterMs })
  }
  if (BAD_CALL.test(told)) {
    const said = `“${model}” made a mistake when it called a tool. Try again, or choose another model.`
    return failure('no_answer', said, { transient: true })
  }
  if (status === 413 || TOO_LONG.test(words)) {
    const limit = LIMITS.map((naming) => naming.exec(clean)?.[1]).find(Boolean)
    return failure('context_length', `The conversation is longer than the model can read${quoted}.`, {
      contextTokens: Number(limit) || undefined,
    })
  }
  if (
    model &&
    [400, 403, 404, 422].includes(status) &&
    (NO_MODEL.test(words) || (status === 404 && /model/i.test(words)))
  )
    return failure('request', `${name} does not answer with the model “${model}”${quoted}. Choose another model.`, {
      isFinal: true,
    })
  switch (status) {
    case 401:
    case 403:
      return failure(
        'auth',
        hasKey
          ? `${name} did not accept the key (${status})${quoted}. Check that it is complete and still valid, then enter it again.`
          : `${name} asks for a key (${status}). Enter one under Providers, then try again.`,
      )
    case 404:
    case 405:
      return failure('endpoint_not_found', `${name} has nothing at ${address} (${status})${quoted}. Check the address.`)
    case 501:
      return failure('not_implemented', `${name} cannot do this${quoted}.`)
  }
  if (status >= 500)
    return failure('server', `${name} failed while it answered (${status})${quoted}. Try again in a moment.`, {
      transient: true,
    })
  const isUnable = /not support|unsupported/i.test(words)
  return failure(isUnable ? 'not_implemented' : 'request', `${name} refused the question (${status})${quoted}.`)
}
