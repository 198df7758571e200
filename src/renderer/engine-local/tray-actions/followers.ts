// The main process knows of a route or a split only what a page reads, so every window reads on while one is live.
import { ENGINE_POLL_MS } from '../../../shared/engine-status/engine-snapshot.ts'
import type { SplitStatus } from '../../../shared/protocol/mlx-engine/split.ts'
import { knownResidency } from '../../serving/nodes/known-residency.ts'
import { splitHoldsEngine } from '../../serving/readiness/engine-facts.ts'
import { readRemoteSingleStatus } from '../../serving/remote/remote-client.ts'
import {
  currentRemoteServing,
  isRemoteSingleActive,
  subscribeRemoteServing,
} from '../../serving/remote/remote-serving-store.ts'
import {
  currentDistributedStatus,
  readSplitStatus,
  subscribeDistributedStatus,
} from '../../serving/split/split-client.ts'
import { splitStatusStore } from '../../serving/split/split-status-store.ts'
import { boundedRead, pollReadLimit } from '../../stores/polled-store.ts'

const IDLE_SPLIT_CHECK_MS = 10_000

const ignore = () => {}

/** When the person comes back to the window, the tray's menu is about to open, or a node is loaded or stopped. */
function whenWorthReading(read: () => void) {
  window.desktopBridge.on('mlx-distributed-wake', read)
  window.addEventListener('focus', read)
  const leaveNodes = knownResidency.subscribe(read)
  return () => {
    leaveNodes()
    window.desktopBridge.off('mlx-distributed-wake', read)
    window.removeEventListener('focus', read)
  }
}

export function followRemoteServing(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isReading = false
  let isStopped = false

  async function readNow() {
    if (isReading || isStopped) return
    isReading = true
    await boundedRead(readRemoteSingleStatus(), 'the route’s status', pollReadLimit(ENGINE_POLL_MS)).catch(ignore)
    isReading = false
    schedule()
  }

  function schedule() {
    if (isStopped || timer !== undefined || !isRemoteSingleActive(currentRemoteServing())) return
    timer = setTimeout(() => {
      timer = undefined
      void readNow()
    }, ENGINE_POLL_MS)
  }

  const ends = [whenWorthReading(readNow), subscribeRemoteServing(schedule)]
  void readNow()
  return () => {
    isStopped = true
    clearTimeout(timer)
    for (const end of ends) end()
  }
}

const isLive = (split: SplitStatus | null) => splitHoldsEngine(split) || !!split?.hosting

export function followSplitStatus(): () => void {
  let leave: (() => void) | undefined

  function leaveWhenOver() {
    const { value } = splitStatusStore.snapshot()
    if (!value || isLive(value)) return
    leave?.()
    leave = undefined
  }

  function followIfLive() {
    if (leave || !isLive(currentDistributedStatus())) return
    leave = splitStatusStore.subscribe(leaveWhenOver, {
      intervalMs: ENGINE_POLL_MS,
      whileHidden: true,
      everyRead: true,
    })
  }

  const check = () => void (leave ? splitStatusStore.refresh() : readSplitStatus().catch(ignore))
  const timer = setInterval(() => leave || check(), IDLE_SPLIT_CHECK_MS)
  const ends = [whenWorthReading(check), subscribeDistributedStatus(followIfLive)]
  followIfLive()
  check()
  return () => {
    clearInterval(timer)
    for (const end of ends) end()
    leave?.()
  }
}
