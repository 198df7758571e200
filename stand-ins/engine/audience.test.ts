import { afterEach, expect, test, vi } from 'vitest'
import { Audience } from './audience.ts'
import { Connection } from './connection.ts'

afterEach(() => void vi.useRealTimers())

test('a chat ends with its last window, and not when that is loaded again or loses its connection', () => {
  vi.useFakeTimers()
  const audience = new Audience()
  const ended: string[] = []
  audience.onEmpty = (id) => void (audience.isKnown(id) || ended.push(id))
  const open = (engineNotices = true) => {
    const client = new Connection(() => {}, { request: async () => {}, notification: () => {} })
    audience.enter(client, { engineNotices })
    return client
  }
  const close = (client: Connection, hasTakenLeave = true) => {
    client.close(hasTakenLeave)
    audience.exit(client)
  }

  let page = open()
  audience.join(page, 'garden')
  audience.leave(page, 'garden')
  for (const [hasTakenLeave, seconds] of [
    [true, 3],
    [true, 3],
    [false, 3600],
    [true, 1],
  ] as const) {
    close(page, hasTakenLeave)
    vi.advanceTimersByTime(seconds * 1000)
    page = open()
  }
  vi.advanceTimersByTime(60_000)
  expect(ended).toEqual([])

  close(page)
  // The main process asks something.
  open(false)
  vi.advanceTimersByTime(60_000)
  expect(ended).toEqual(['garden'])
})
