import { afterEach, expect, test, vi } from 'vitest'
import { Audience } from './audience.ts'
import { Connection } from './connection.ts'

afterEach(() => void vi.useRealTimers())

const open = (audience: Audience, id?: string, engineNotices = true) => {
  const client = new Connection(() => {}, { request: async () => {}, notification: () => {} })
  client.page = id ? { id, load: null } : undefined
  audience.addClient(client, { engineNotices })
  return client
}
const close = (audience: Audience, client: Connection, hasTakenLeave = true) => {
  client.close(hasTakenLeave)
  audience.removeClient(client)
}

test('ends a chat when its last window closes, but not after a reload or a lost connection', () => {
  vi.useFakeTimers()
  const audience = new Audience()
  const ended: string[] = []
  audience.onEmpty = (id) => void (audience.isKnownToClients(id) || ended.push(id))

  let page = open(audience, 'ada')
  audience.subscribe(page, 'garden')
  audience.unsubscribe(page, 'garden')
  for (const [hasTakenLeave, seconds] of [
    [true, 3],
    [true, 3],
    [false, 3600],
    [true, 1],
  ] as const) {
    close(audience, page, hasTakenLeave)
    vi.advanceTimersByTime(seconds * 1000)
    page = open(audience, 'ada')
  }
  vi.advanceTimersByTime(60_000)
  expect(ended).toEqual([])

  close(audience, page)
  // Connects a client that isn't a page, such as the main process. It must not take over the chat.
  open(audience, undefined, false)
  vi.advanceTimersByTime(60_000)
  expect(ended).toEqual(['garden'])
})

test.each([
  ['as long as its window shows another screen', () => {}, [true, true, true]],
  ['only for a moment after its window closes', close, [true, false, false]],
  [
    'for some hours after its window disconnects',
    (audience: Audience, page: Connection) => close(audience, page, false),
    [true, true, false],
  ],
])('keeps a chat open %s', (_what, happens, expected) => {
  vi.useFakeTimers()
  const audience = new Audience()
  const page = open(audience, 'ada')
  audience.subscribe(page, 'garden')
  audience.unsubscribe(page, 'garden')
  happens(audience, page)
  const seen = [0, 15, 33].map((hours) => {
    vi.advanceTimersByTime(hours * 3_600_000)
    const other = open(audience)
    audience.subscribe(other, 'orchard')
    expect(audience.isKnownToClients('orchard', other)).toBe(false)
    const isOpen = audience.isKnownToClients('garden', other)
    close(audience, other)
    return isOpen
  })
  expect(seen).toEqual(expected)
})
