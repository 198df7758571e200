import { afterAll, expect, test, vi } from 'vitest'

const read = vi.hoisted(() => vi.fn())
vi.mock('../connection/engine-connection.ts', () => ({
  getEngineClient: async () => ({ marlo: { sessionActivityGet_unstable: read } }),
  onConnectionClosed: () => {},
}))
vi.useFakeTimers()
vi.stubGlobal('window', Object.assign(new EventTarget(), { desktopBridge: { on: () => {} } }))
const { sessionActivityStore } = await import('./session-activity-store.ts')

afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('asks for the active sessions again only after 30 seconds without a response', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  read.mockImplementationOnce(() => new Promise((answer) => setTimeout(answer, 12_000, { running: [] })))
  read.mockImplementation(() => new Promise(() => {}))
  sessionActivityStore.subscribe(() => {})
  await vi.advanceTimersByTimeAsync(12_000)
  expect(sessionActivityStore.isLoaded()).toBe(true)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(read).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(read).toHaveBeenCalledTimes(3)
})
