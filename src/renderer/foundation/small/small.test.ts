import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { snakeToTitle, titleCaseWords, toTitleWords } from '../../../shared/title-words'
import {
  formatByteSize,
  formatBytes,
  formatCompactCount,
  formatCount,
  formatLocalModelSize,
  formatModelSize,
  formatTokenRate,
} from './counts'
import {
  formatAge,
  formatAgo,
  formatDeskDuration,
  formatDurationShort,
  formatElapsed,
  formatMinutesShort,
  formatRelativeTime,
  formatTimeLeft,
} from './durations'
import { createPolledStore } from './polled-store'
import { formatShortDate } from './times'

const ago = (seconds: number) => new Date(-seconds * 1000).toISOString()

/** Each place writes a length of time in its own way; one row shows them beside each other. */
describe('lengths of time', () => {
  const forms = {
    short: (seconds: number) => formatDurationShort(seconds),
    elapsed: (seconds: number) => formatElapsed(seconds),
    desk: (seconds: number) => formatDeskDuration(seconds * 1000),
    minutes: (seconds: number) => formatMinutesShort(seconds / 60),
    age: (seconds: number) => formatAge(ago(seconds), 0),
    ago: (seconds: number) => formatAgo(-seconds * 1000, 0),
    row: (seconds: number) => formatRelativeTime(ago(seconds), 0),
  }
  it.each([
    //  seconds    short       elapsed     desk        minutes        age        ago        row
    [-4, '0s', '0s', '0s', '0s', '0s', '0s ago', 'now'],
    [59.4, '59s', '59s', '59s', '59s', '59s', '59s ago', 'now'],
    [59.6, '59s', '1m 0s', '1m 00s', '1m', '59s', '1m ago', 'now'],
    [60, '1m', '1m 0s', '1m 00s', '1m', '1m', '1m ago', '1m'],
    [200, '3m 20s', '3m 20s', '3m 20s', '3m 20s', '3m', '3m ago', '3m'],
    [3600, '1h', '1h 0m', '1h 00m', '60m', '1h 00m', '1h ago', '1h'],
    [5400, '1h 30m', '1h 30m', '1h 30m', '90m', '1h 30m', '2h ago', '1h'],
    [200_000, '55h 33m', '55h 33m', '55h 33m', '3333m 20s', '55h 33m', '2d ago', '2d'],
    [20_000_000, '5555h 33m', '5555h 33m', '5555h 33m', '333333m 20s', '5555h 33m', '232d ago', '33w'],
  ])('%d seconds', (seconds, ...expected) => {
    expect(Object.values(forms).map((form) => form(seconds))).toEqual(expected)
  })
})

it.each([
  [formatCompactCount(999), '999'],
  [formatCompactCount(9999), '10.0k'],
  [formatCompactCount(12_345), '12k'],
  [formatCount(1000), '1.0K'],
  [formatCount(1_500_000), '1.5M'],
  [formatTokenRate(99.96, 'en'), '100.0'],
  [formatTokenRate(100, 'de'), '100'],
  [formatBytes(0), '0 B'],
  [formatBytes(1023), '1 KB'],
  [formatBytes(1024 ** 2), '1 MB'],
  [formatBytes(1024 ** 3), '1.00 GB'],
  [formatModelSize(-1), 'unknown size'],
  [formatModelSize(50 * 1024 ** 2), '50 MB'],
  [formatModelSize(5 * 1024 ** 3), '5.0 GB'],
  [formatModelSize(10 * 1024 ** 3), '10 GB'],
  [formatLocalModelSize(5_000_000_000), '4.7GB'],
  [formatLocalModelSize(3_500_000), '3MB'],
  [formatByteSize(999), '999B'],
  [formatByteSize(3_500), '3KB'],
  [formatByteSize(5_000_000_000), '4.7GB'],
  [formatTimeLeft(90), '~2m remaining'],
  [formatTimeLeft(30), '~30s remaining'],
  [formatTimeLeft(0), ''],
  [formatShortDate('2025-01-02T03:04:05Z', 'en'), 'Jan 2, 2025'],
  [formatShortDate('soon'), 'soon'],
  [formatRelativeTime('soon'), ''],
  [formatAgo(null), ''],
  [titleCaseWords('my_tool-box'), 'My Tool Box'],
  [toTitleWords(' SOME  odd-TEXT'), 'Some Odd Text'],
  [snakeToTitle('HELLO_world'), 'Hello World'],
])('%s is %s', (text, expected) => expect(text).toBe(expected))

describe('a polled store', () => {
  let visibility: 'visible' | 'hidden'
  const show = (state: typeof visibility) => {
    visibility = state
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

  beforeEach(() => {
    vi.useFakeTimers()
    visibility = 'visible'
    const page = Object.defineProperty(new EventTarget(), 'visibilityState', { get: () => visibility })
    vi.stubGlobal('document', page)
  })
  afterEach(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })

  it('reads as often as the most eager watcher that can see it, and not at all without one', async () => {
    const read = vi.fn(async () => 1)
    const store = createPolledStore(read)
    const leaveSlow = store.subscribe(() => {}, { intervalMs: 5000, whileHidden: true })
    const leaveFast = store.subscribe(() => {}, { intervalMs: 2000 })
    await pass(0)
    expect(read).toHaveBeenCalledTimes(1)
    store.subscribe(() => {}, { intervalMs: 9000 })()
    await pass(4000)
    expect(read).toHaveBeenCalledTimes(3)
    show('hidden')
    await pass(5000)
    expect(read).toHaveBeenCalledTimes(4)
    show('visible')
    await pass(0)
    expect(read).toHaveBeenCalledTimes(5)
    leaveFast()
    await pass(5000)
    expect(read).toHaveBeenCalledTimes(6)
    leaveSlow()
    await pass(60_000)
    await store.refresh()
    expect(read).toHaveBeenCalledTimes(6)
    expect(store.snapshot()).toEqual({ value: null, failed: false, error: null, reads: 0 })
  })

  it('publishes only news, in the order of asking', async () => {
    const answers: ((value: object) => void)[] = []
    const store = createPolledStore(() => new Promise<object>((answer) => answers.push(answer)))
    const listener = vi.fn()
    const leave = store.subscribe(listener, { intervalMs: 2000 })
    await pass(0)
    const newer = store.refresh()
    answers[1]!({ n: 2 })
    await newer
    answers[0]!({ n: 1 })
    await pass(0)
    expect(store.snapshot().value).toEqual({ n: 2 })
    const same = store.refresh()
    answers[2]!({ n: 2 })
    await same
    expect(listener).toHaveBeenCalledTimes(1)

    const late = store.refresh()
    leave()
    answers[3]!({ n: 3 })
    await late
    expect(store.snapshot().value).toBeNull()
  })

  it('gives up a read that takes too long, and reads again', async () => {
    const read = vi.fn(() => new Promise(() => {}))
    const store = createPolledStore(read, { what: 'the engine status' })
    store.subscribe(() => {}, { intervalMs: 5000 })
    await pass(15_000)
    expect(store.snapshot()).toMatchObject({ failed: true, value: null })
    expect(String(store.snapshot().error)).toContain('Vesk did not answer the engine status in 15 s; reading it again')
    await pass(5000)
    expect(read).toHaveBeenCalledTimes(2)
  })

  it('reads with the argument of whoever came last', async () => {
    const read = vi.fn(async (arg: string | null) => arg)
    const store = createPolledStore<string | null, string>(read)
    store.subscribe(() => {}, { intervalMs: 2000 })
    const leave = store.subscribe(() => {}, { intervalMs: 9000, arg: 'a' })
    await pass(0)
    expect(read).toHaveBeenLastCalledWith('a')
    store.subscribe(() => {}, { intervalMs: 9000, arg: 'b' })
    await pass(0)
    expect(read).toHaveBeenLastCalledWith('b')
    leave()
    await pass(2000)
    expect(read).toHaveBeenLastCalledWith('b')
  })
})
