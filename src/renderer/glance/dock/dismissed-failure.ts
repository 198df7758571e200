import { ENGINE_POLL_MS } from '../../../shared/engine-status/engine-snapshot.ts'
import type { GlanceEngine } from '../../../shared/glance/glance-engine.ts'
import type { EngineGlancePush } from '../../../shared/glance/glance-push.ts'
import { onAppEvent } from '../../engine-client/app-event.ts'
import { engineGlancePushStore } from '../../serving/glance/glance-push-store.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

const dismissed = createStore<string | null>(null)

/**
 * Returns a key that identifies a failure. With a different engine, model or error text, it counts as a new failure.
 */
export const glanceFailureKey = ({ stage, engine, modelId, detail }: GlanceEngine) =>
  stage === 'failed' ? JSON.stringify([engine, modelId, detail ?? '']) : null

let stopWatching = () => {}

/**
 * Hides a failure until the engine changes its state or is started again. If the engine then fails again, the new
 * failure is shown.
 */
export function dismissGlanceFailure(key: string | null) {
  stopWatching()
  dismissed.set(key)
  let timer: ReturnType<typeof setTimeout> | undefined
  const forget = () => {
    stopWatching()
    dismissed.set(null)
  }
  const ends = [
    engineGlancePushStore.subscribe(() => {
      const push = engineGlancePushStore.get()
      if (push && glanceFailureKey(push.engine) !== key) forget()
    }),
    // If the engine fails again immediately after it was started, we may not get an update, because nothing seems to
    // have changed. So end the dismissal after a start, too.
    onAppEvent('engine-start', () => {
      timer ??= setTimeout(forget, ENGINE_POLL_MS)
    }),
    () => clearTimeout(timer),
  ]
  stopWatching = () => {
    for (const end of ends) end()
  }
}

export const useDismissedGlanceFailure = () => useStore(dismissed)

export const hideDismissedFailure = (push: EngineGlancePush, key: string | null): EngineGlancePush =>
  key !== null && glanceFailureKey(push.engine) === key
    ? { ...push, engine: { ...push.engine, present: false, stage: 'off', detail: null } }
    : push
