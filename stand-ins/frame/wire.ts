/**
 * Values between the main process and pages, as text. Most are plain JSON; the rest of what a structured clone carries
 * is tagged. Used on both sides.
 */
const TAG = '$frame'
const MARK = '~'

const kindOf = (value: object) => Object.prototype.toString.call(value).slice(8, -1)

function isPlain(value: unknown): boolean {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return true
    case 'number':
      return Number.isFinite(value)
    case 'object': {
      if (value === null) return true
      if (Array.isArray(value)) {
        for (let i = 0; i < value.length; i++) if (!isPlain(value[i])) return false
        return true
      }
      if (kindOf(value) !== 'Object' || 'toJSON' in value || TAG in value) return false
      for (const key of Object.keys(value)) if (!isPlain((value as Record<string, unknown>)[key])) return false
      return true
    }
    default:
      return false
  }
}

const toBase64 = (bytes: Uint8Array) => {
  if (typeof Buffer === 'function')
    return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
  let text = ''
  for (let i = 0; i < bytes.length; i += 0x8000) text += String.fromCharCode(...bytes.subarray(i, i + 0x8000))
  return btoa(text)
}

const fromBase64 = (text: string) => {
  if (typeof Buffer === 'function') return new Uint8Array(Buffer.from(text, 'base64'))
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i)
  return bytes
}

const tag = (type: string, value?: unknown) => ({ [TAG]: type, value })

function pack(value: unknown): unknown {
  if (value === undefined) return tag('undefined')
  if (typeof value === 'bigint') return tag('bigint', String(value))
  if (typeof value === 'number') return Number.isFinite(value) ? value : tag('number', String(value))
  if (typeof value === 'function' || typeof value === 'symbol') throw new Error('An object could not be cloned.')
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(pack)
  if (ArrayBuffer.isView(value)) {
    const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
    return tag('view', [
      typeof Buffer === 'function' && value instanceof Buffer ? 'Uint8Array' : kindOf(value),
      toBase64(bytes),
    ])
  }
  switch (kindOf(value)) {
    case 'Date':
      return tag('date', (value as Date).getTime())
    case 'Map':
      return tag('map', [...(value as Map<unknown, unknown>)].map(pack))
    case 'Set':
      return tag('set', [...(value as Set<unknown>)].map(pack))
    case 'RegExp':
      return tag('regexp', [(value as RegExp).source, (value as RegExp).flags])
    case 'ArrayBuffer':
      return tag('buffer', toBase64(new Uint8Array(value as ArrayBuffer)))
    case 'Error': {
      const { name, message, stack } = value as Error
      return tag('error', [name, message, stack])
    }
    case 'Promise':
    case 'WeakMap':
    case 'WeakSet':
      throw new Error('An object could not be cloned.')
  }
  const fields = Object.fromEntries(Object.entries(value).map(([key, field]) => [key, pack(field)]))
  return TAG in value ? tag('object', fields) : fields
}

function unpack(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(unpack)
  const type = (value as Record<string, unknown>)[TAG]
  if (type === undefined) return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, unpack(field)]))
  const content = (value as { value?: unknown }).value
  const list = content as unknown[]
  switch (type) {
    case 'bigint':
      return BigInt(content as string)
    case 'number':
      return Number(content)
    case 'date':
      return new Date(content as number)
    case 'map':
      return new Map(list.map(unpack) as [unknown, unknown][])
    case 'set':
      return new Set(list.map(unpack))
    case 'regexp':
      return new RegExp(list[0] as string, list[1] as string)
    case 'buffer':
      return fromBase64(content as string).buffer
    case 'view': {
      const bytes = fromBase64(list[1] as string)
      const View = (globalThis as unknown as Record<string, new (buffer: ArrayBufferLike) => unknown>)[
        list[0] as string
      ]
      return list[0] === 'Uint8Array' || !View ? bytes : new View(bytes.buffer)
    }
    case 'error': {
      const [name, message, stack] = list as string[]
      return Object.assign(new Error(message), { name, stack })
    }
    case 'object':
      return Object.fromEntries(Object.entries(content as object).map(([key, field]) => [key, unpack(field)]))
    default:
      return undefined
  }
}

export const encode = (value: unknown): string =>
  isPlain(value) ? JSON.stringify(value) : MARK + JSON.stringify(pack(value))

export const decode = (text: string): unknown =>
  text.startsWith(MARK) ? unpack(JSON.parse(text.slice(1))) : JSON.parse(text)
