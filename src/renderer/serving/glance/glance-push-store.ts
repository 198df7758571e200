import { type EngineGlancePush, isEngineGlancePush } from '../../../shared/glance/glance-push.ts'
import { keptIfSame } from '../../../shared/kept-if-same.ts'
import { createStore } from '../../stores/create-store.ts'
import { createLatest } from '../../stores/latest.ts'
import { useStore } from '../../stores/use-store.ts'

const latest = createStore<EngineGlancePush | null>(null)

/** What has not changed stays the same object, so that a view of one part does not follow the figures of another. */
function take(push: EngineGlancePush) {
  const known = latest.get()
  if (!known) return latest.set(push)
  const engine = keptIfSame(known.engine, push.engine)
  const sessions = keptIfSame(known.sessions, push.sessions)
  const prefs = keptIfSame(known.prefs, push.prefs)
  latest.set(keptIfSame(known, { ...push, engine, sessions, prefs }))
}

const news = createLatest((push: unknown) => {
  if (isEngineGlancePush(push)) take(push)
})

/** Pushes are missed while nobody listens, so each start reads; only a push that came since is newer than its answer. */
function listen(): () => void {
  const bridge = window.desktopBridge as Partial<typeof window.desktopBridge> | undefined
  const hear = (_: unknown, push: unknown) => news.take(push)
  bridge?.on?.('engine-glance', hear)
  const read = bridge?.engineGlanceRead
  // In a function of its own: the bridge refuses the one that `ask` hands on.
  if (read) void news.ask(() => read()).catch(() => {})
  return () => {
    news.drop()
    bridge?.off?.('engine-glance', hear)
  }
}

let subscribers = 0
let stopListening = () => {}

/** The main process's latest word on the engine and the sessions; null until the first. */
export const engineGlancePushStore = {
  get: latest.get,
  subscribe(listener: () => void) {
    const leave = latest.subscribe(listener)
    if (++subscribers === 1) stopListening = listen()
    return () => {
      leave()
      if (--subscribers === 0) stopListening()
    }
  },
}

/** Changes with every figure while the engine works. For one part of it, select from the store. */
export const useEngineGlancePush = () => useStore(engineGlancePushStore)
