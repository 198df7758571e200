import { type HeldRun, withRunNews } from '../../../../shared/swarm/run-news.ts'
import type { SwarmRunSnapshot } from '../../../../shared/swarm/run-snapshot.ts'
import type { SwarmRunView } from '../run-view.ts'
import { isTyping } from './is-typing.ts'

/** After a read: the run of the folder, which is the last one when its files are gone, or none. */
export type RunRead = { run: SwarmRunView | null } | 'failed'

/** Notices come up to ten times a second. So long a page has for other things between one read and the next. */
const PAUSE_MS = 250
/** Whoever types looks elsewhere, and each letter would wait for a run that is drawn anew. */
const PAUSE_WHILE_TYPING_MS = 1000

type Listener = (read: RunRead) => void

/** Most folders hold no run, and their chats do without all that makes something of one. */
const loadModel = async () => ({
  ...(await import('./build-run-view.ts')),
  ...(await import('../lanes/fold-run-lanes.ts')),
})

/** The run of one folder. It is read once for everybody in the window who shows it. */
class RunFeed {
  readonly #listeners = new Set<Listener>()
  readonly #askers = new Set<{ pollMs: number }>()
  #held: HeldRun | null = null
  #built: { from: SwarmRunSnapshot | null; view: SwarmRunView } | null = null
  #timer: ReturnType<typeof setInterval> | undefined
  #stopHearing: (() => void) | undefined
  #isReading = false
  /** Somebody asked while a read was under way. */
  #isWanted = false
  #forgetLanes = () => {}

  constructor(private readonly folder: string) {}

  /** Hears of every read. What was read is kept for as long as somebody listens. */
  listen(listener: Listener): () => void {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
      this.#endWhenLeft()
    }
  }

  /** Reads now, and then at this pace and at every notice, until it is told to stop. */
  keepReading(pollMs: number): () => void {
    const asker = { pollMs }
    this.#askers.add(asker)
    this.#retime()
    void this.#read()
    return () => {
      this.#askers.delete(asker)
      this.#retime()
      this.#endWhenLeft()
    }
  }

  #endWhenLeft() {
    if (this.#listeners.size > 0 || this.#askers.size > 0) return
    feeds.delete(this.folder)
    this.#forgetLanes()
  }

  #retime() {
    clearInterval(this.#timer)
    if (this.#askers.size === 0) {
      this.#stopHearing?.()
      this.#stopHearing = undefined
      return
    }
    this.#timer = setInterval(() => void this.#read(), Math.min(...[...this.#askers].map(({ pollMs }) => pollMs)))
    this.#stopHearing ??= window.desktopBridge.onSwarmDelta(({ workingDir }) => {
      if (workingDir === this.folder) void this.#read()
    })
  }

  async #read() {
    this.#isWanted = true
    if (this.#isReading) return
    this.#isReading = true
    while (this.#isWanted && this.#askers.size > 0) {
      this.#isWanted = false
      const pause = new Promise((done) => setTimeout(done, isTyping() ? PAUSE_WHILE_TYPING_MS : PAUSE_MS))
      const read = await this.#readOnce().catch((): RunRead => 'failed')
      for (const listener of [...this.#listeners]) listener(read)
      await pause
    }
    this.#isReading = false
  }

  async #readOnce(): Promise<RunRead> {
    const news = await window.desktopBridge.readSwarmRun(this.folder, this.#held?.position ?? null)
    // Nobody follows any more, and what was remembered of the lanes is forgotten.
    if (feeds.get(this.folder) !== this) return 'failed'
    if (!news) {
      this.#held = null
      if (this.#built?.from) {
        const { view } = this.#built
        this.#built = { from: null, view: { ...view, sourceMissing: true, heartbeat: null, heartbeatExited: false } }
      }
    } else {
      this.#held = withRunNews(this.#held, news)
      const { snapshot } = this.#held
      if (snapshot !== this.#built?.from) {
        const { buildRunView, forgetRunLanes } = await loadModel()
        this.#forgetLanes = () => forgetRunLanes(this.folder)
        this.#built = { from: snapshot, view: buildRunView(snapshot, this.folder) }
      }
    }
    return { run: this.#built?.view ?? null }
  }
}

const feeds = new Map<string, RunFeed>()

export function runFeedOf(folder: string): RunFeed {
  const feed = feeds.get(folder) ?? new RunFeed(folder)
  feeds.set(folder, feed)
  return feed
}
