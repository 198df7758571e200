import { lazy } from 'react'
import { useFeatures } from '../../foundation/models/features.tsx'
import { usePush } from '../../foundation/window/use-push.ts'
import { createStore } from '../../stores/create-store.ts'

const EngineErrands = lazy(() => import('./engine-errands.tsx'))

const trayInbox = createStore<readonly unknown[]>([])

/** Listens from the start, so that no action of the tray is lost. The code that acts comes once the engine has answered. */
export function MlxTrayActionHandler() {
  usePush('mlx-tray-action', (action) => trayInbox.set([...trayInbox.get(), action]))
  return useFeatures().isLoading ? null : <EngineErrands trayInbox={trayInbox} />
}
