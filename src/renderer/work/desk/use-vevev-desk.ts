import { useMemo } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { useCurrentTime } from '../../foundation/kit/use-current-time.ts'
import { buildDeskModel } from './model/build-desk-model.ts'
import { deskLiveness } from './model/desk-liveness.ts'

const [RUNNING_MS, QUIET_MS] = [1500, 5000]
const READ_LABEL = 'the agent’s desk'

/** Polls one desk while it's shown, and returns what its page shows for a tick. */
export function useVevevDesk(dir: string | null, viewTick?: number) {
  const now = useCurrentTime()
  const key = dir ? (['desk', dir] as const) : null
  const readNews = () => window.desktopBridge.vevevWorkNews(dir!)
  const { data: news = null, error, again: refresh } = useRead(key, readNews, { every: QUIET_MS, what: READ_LABEL })
  const isRunning = news !== null && deskLiveness(news.pid, news.heartbeatMs, now) === 'running'
  useRead(isRunning ? key : null, readNews, { every: RUNNING_MS, what: READ_LABEL })
  // The ledger only grows with new ticks, so read it when a tick starts or ends instead of polling it.
  const { tick = null, status = null } = news?.state ?? {}
  const { data: whole, error: wholeError } = useRead(
    news && dir ? ['desk', dir, 'ledger', tick, status] : null,
    () => window.desktopBridge.vevevWorkRead(dir!),
    { keepsEarlier: true, what: READ_LABEL },
  )
  const read = useMemo(
    () => (news && whole?.dir === news.dir ? { ...news, ledger: whole.ledger } : null),
    [news, whole],
  )

  const model = useMemo(() => buildDeskModel(read, now, viewTick), [read, now, viewTick])
  const failure = error ?? wholeError
  return { read, model, now, error: failure === undefined ? null : errorText(failure), refresh }
}
