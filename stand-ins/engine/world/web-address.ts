import { isRecord } from '../../../src/shared/is-record.ts'

type Members = [name: string, value: unknown][]
const entriesOf = (value: unknown): Members => (isRecord(value) || Array.isArray(value) ? Object.entries(value) : [])

/** The texts in a value, without the bytes of pictures. */
export const textsIn = (value: unknown): string[] =>
  typeof value === 'string'
    ? [value]
    : entriesOf(value).flatMap(([name, member]) => (name === 'data' ? [] : textsIn(member)))

export interface WebAddress {
  url: URL
  /** As it was written. */
  text: string
  /** It is an argument of its own, and does not only stand in one. */
  isWhole: boolean
}

const WEB = /^(https?|wss?|ftp):$/
const IN_TEXT = /\b(?:https?|wss?|ftp):\/\/[^\s<>"]+/gi
/** What has such a name may lack its scheme. */
const NAMED = /ur[il]|href|link|address|domain|host|site|endpoint/i
/** What has such a name may begin with an address and go on in words. Anywhere else, a blank is a part of the address. */
const WORDS = /quer|search|question|prompt|text|^q$/i
const HERE = /^(localhost|127\.[\d.]+|\[::1\])$/

/** The addresses in a call's input that lead out of this computer. */
export function webAddressesIn(input: unknown, name = ''): WebAddress[] {
  if (typeof input !== 'string')
    return entriesOf(input).flatMap(([key, member]) => webAddressesIn(member, Array.isArray(input) ? name : key))
  const text = input.trim()
  const parsed = text.includes(' ') && WORDS.test(name) ? null : URL.parse(text)
  const bare = NAMED.test(name) ? URL.parse(`https://${text}`) : null
  const whole = WEB.test(parsed?.protocol ?? '') ? parsed : bare?.hostname.includes('.') ? bare : null
  const found = whole
    ? [{ url: whole, text, isWhole: true }]
    : Array.from(text.matchAll(IN_TEXT), ([part]) => ({ url: URL.parse(part), text: part, isWhole: false }))
  return found.filter((address): address is WebAddress => address.url !== null && !HERE.test(address.url.hostname))
}

const ANY_LETTER = /[a-z]/gi
const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
const inAnyCase = (text: string) =>
  text.replace(ANY_LETTER, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)
const hostPattern = (host: string) => inAnyCase(escaped(host))

/** A page's own anchor reaches no server. Some pages keep their routes there. */
const withoutAnchor = (text: string) => text.replace(/#(?![/!]).*$/, '')

/** As somebody may write the same who leaves the encoding to the browser. Any other mix of both could carry a message. */
function decoded(text: string): string {
  try {
    const plain = decodeURI(text)
    return encodeURI(plain) === text ? plain : text
  } catch {
    return text
  }
}

/**
 * Finds an address in a text, also where more of it follows there: whoever leaves off its end adds nothing to it. With
 * anything of its own in the path, the query or the host it is another address.
 */
export function addressPattern({ url, text }: WebAddress): RegExp {
  const { username, password, host, pathname, search, hash } = url
  const server = `${username}${password && `:${password}`}${username || password ? '@' : ''}${host.replace(/^www\./, '')}`
  const rest = withoutAnchor(pathname + search + hash)
  const written = withoutAnchor(text).replace(/^\w+:[\\/]*/, '')
  const plain = decoded(rest)
  // Some sites write the encoding in small letters, which a browser keeps and a model may not.
  const encoded = plain === rest ? endless(rest) : endless(rest).replace(/%../g, inAnyCase)
  const spellings = [...new Set([encoded, endless(plain)])].map((path) => hostPattern(server) + path)
  return new RegExp(`(?<![\\w-])(?:${[...spellings, endless(written)].join('|')})(?![\\w%+~=-]|\\.\\w)`)
}

/** Texts have slashes and ampersands also as JSON and HTML write them. */
const endless = (path: string) =>
  escaped(path.replace(/\/+$/, '')).replaceAll('/', '\\\\?/').replaceAll('&', '&(?:amp;)?')

/**
 * Whether a text begins the address, so that a program could add the rest. `git clone https://a.example/b` begins no
 * other page of that server.
 */
export function isBegunIn(text: string, { url }: WebAddress): boolean {
  const parts = url.hostname.split('.')
  const server = /^[\d.]+$|:/.test(url.hostname) ? url.hostname : parts.slice(-2).join('.')
  const whole = server + url.pathname + url.search
  const begun = new RegExp(`(?<![\\w-])${hostPattern(server)}([\\w./?=&~-]*)`, 'g')
  return Array.from(text.matchAll(begun), ([, rest]) => server + rest).some(
    (start) => whole.startsWith(start) || start.startsWith(whole),
  )
}
