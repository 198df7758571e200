import { errorText } from '../../shared/error-text.ts'
import { formatSecondsShort } from '../../shared/time/durations.ts'
import { withTimeLimit } from '../../shared/time/time-limit.ts'

/** What is known of a polled value. It is the same record until there is news. */
export interface PolledSnapshot<T> {
  readonly value: T | null
  readonly failed: boolean
  readonly error: unknown
  /** How often something new was read; 0 as long as nothing has been read at all. */
  readonly reads: number
}

export interface PolledNeed<A> {
  intervalMs: number
  /** Also while nobody can see the window. */
  whileHidden?: boolean
  /** Handed to the reader; where several need another one, the last to come decides. */
  arg?: A | null
  /** The listener also hears of a read that brought no news; the snapshot is then the same record. */
  everyRead?: boolean
}

export interface PolledSnapshotStore<T, A = never> {
  subscribe: (listener: () => void, need: PolledNeed<A>) => () => void
  snapshot: () => PolledSnapshot<T>
  /** Reads now, if anybody needs the value. A failure is in the snapshot. */
  refresh: () => Promise<void>
}

interface Options {
  /** Names the value in a sentence, such as "the engine status". */
  what?: string
  limit?: (intervalMs: number) => number
}

interface Watcher<A> extends PolledNeed<A> {
  listener: () => void
}

const empty: PolledSnapshot<never> = { value: null, failed: false, error: null, reads: 0 }

export const pollReadLimit = (intervalMs: number) => Math.max(10_000, 3 * intervalMs)

/** A read that will be made again, given up in time so that one hung call does not end the polling. */
export const boundedRead = <T>(read: Promise<T>, what: string, limitMs: number) =>
  withTimeLimit(read, limitMs, `Vesk did not answer ${what} in ${formatSecondsShort(limitMs)}; reading it again`)

type News<T> = Omit<PolledSnapshot<T>, 'reads'>

const isSame = <T>(a: News<T>, b: News<T>) =>
  a.failed && b.failed
    ? errorText(a.error) === errorText(b.error)
    : a.failed === b.failed && JSON.stringify(a.value) === JSON.stringify(b.value)

/**
 * One value for everybody who watches it, read as often as the most eager of them wants, and not at all when there is
 * nobody. The newest read wins, and an answer like the last one is no news.
 */
export function createPolledStore<T, A = never>(
  read: (arg: A | null) => Promise<T>,
  { what = 'the status', limit = pollReadLimit }: Options = {},
): PolledSnapshotStore<T, A> {
  const watchers = new Set<Watcher<A>>()
  let snapshot: PolledSnapshot<T> = empty
  let arg: A | null = null
  let timer: { id: ReturnType<typeof setInterval>; intervalMs: number } | undefined
  /** Grows when the last watcher leaves, so that what is still on its way belongs to nobody. */
  let generation = 0
  let started = 0
  let applied = 0
  let inFlight = 0
  let isReadQueued = false

  const shortest = (among: Iterable<Watcher<A>>) => Math.min(...[...among].map(({ intervalMs }) => intervalMs))
  const active = () => [...watchers].filter(({ whileHidden }) => whileHidden || document.visibilityState === 'visible')
  const newestArg = () => [...watchers].findLast((watcher) => (watcher.arg ?? null) !== null)?.arg ?? null

  async function readNow() {
    const [mine, number] = [generation, ++started]
    const limitMs = limit(timer?.intervalMs ?? shortest(watchers))
    inFlight++
    let news: News<T>
    try {
      news = { value: await boundedRead(read(arg), what, limitMs), failed: false, error: null }
    } catch (error) {
      news = { value: null, failed: true, error }
    }
    inFlight--
    if (mine !== generation || number < applied) return
    applied = number
    const isNews = snapshot.reads === 0 || !isSame(news, snapshot)
    if (isNews) snapshot = { ...news, reads: snapshot.reads + 1 }
    for (const { listener, everyRead } of [...watchers]) if (isNews || everyRead) listener()
  }

  function queueRead() {
    if (isReadQueued) return
    isReadQueued = true
    queueMicrotask(() => {
      isReadQueued = false
      if (watchers.size > 0) void readNow()
    })
  }

  function stopTimer() {
    clearInterval(timer?.id)
    timer = undefined
  }

  function retime(isReadWanted: boolean) {
    const wanting = active()
    if (wanting.length === 0) return stopTimer()
    const intervalMs = shortest(wanting)
    if (isReadWanted) queueRead()
    else if (timer?.intervalMs === intervalMs) return
    stopTimer()
    const tick = () => {
      if (inFlight === 0) void readNow()
    }
    timer = { id: setInterval(tick, intervalMs), intervalMs }
  }

  const onVisibility = () => retime(document.visibilityState === 'visible')

  function leave(watcher: Watcher<A>) {
    if (!watchers.delete(watcher)) return
    arg = newestArg()
    if (watchers.size > 0) return retime(false)
    stopTimer()
    document.removeEventListener('visibilitychange', onVisibility)
    generation++
    snapshot = empty
  }

  return {
    subscribe: (listener, need) => {
      const before = shortest(active())
      const watcher = { ...need, listener }
      watchers.add(watcher)
      if (watchers.size === 1) document.addEventListener('visibilitychange', onVisibility)
      const next = newestArg()
      const isNewArg = next !== arg && next === need.arg
      arg = next
      if (active().includes(watcher)) retime(isNewArg || need.intervalMs < before)
      return () => leave(watcher)
    },
    snapshot: () => snapshot,
    refresh: async () => {
      if (watchers.size > 0) await readNow()
    },
  }
}
