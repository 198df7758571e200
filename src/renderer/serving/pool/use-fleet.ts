import { useEffect, useEffectEvent, useState } from 'react'
import { isText } from '../../../shared/checks.ts'
import type { FleetStatus } from '../../../shared/engine-status/fleet.ts'
import { keptIfSame } from '../../../shared/kept-if-same.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { createAnswerOrder } from '../../stores/answer-order.ts'
import { loadedFleetModels, probeFleet, readFleetEndpoint } from './fleet-client.ts'
import { type DeviceLabels, deviceModelLabel } from './pool-rows.ts'

/** Reads at once and then at its pace. Answers what ends it, after which nothing more is taken. */
function poll<T>(intervalMs: number, read: () => Promise<T>, take: (answer: T) => void): () => void {
  const order = createAnswerOrder()
  const run = async () => {
    const isNews = order.ask()
    const answer = await read()
    if (isNews()) take(answer)
  }
  const timer = setInterval(run, intervalMs)
  void run()
  return () => {
    clearInterval(timer)
    order.overtake()
  }
}

const NO_STATUS: FleetStatus = {}

/** LM Studio's word for what each device does, by the device's label. */
export function useFleetStatus(intervalMs = 1500, isEnabled = true, labels?: DeviceLabels): FleetStatus {
  const [status, setStatus] = useState(NO_STATUS)
  const take = useEffectEvent((answer: FleetStatus | null) => {
    const labelled = Object.entries(answer ?? {}).map(([id, word]) => [deviceModelLabel(id, labels), word])
    setStatus((known) => keptIfSame(known, Object.fromEntries(labelled)))
  })
  useEffect(() => {
    if (!isEnabled) return setStatus(NO_STATUS)
    return poll(
      intervalMs,
      () => window.desktopBridge.fleetStatus().catch(() => null),
      (answer) => take(answer),
    )
  }, [intervalMs, isEnabled])
  return isEnabled ? status : NO_STATUS
}

export interface LmStudioFleetState {
  /** One for each loaded model. */
  lanes: { device: string; action: string; status: 'done' }[]
  models: string[]
  online: boolean
  loading: boolean
  endpoint: string
}

const NO_FLEET: LmStudioFleetState = { lanes: [], models: [], online: false, loading: false, endpoint: '' }

async function readFleet(endpoint: string): Promise<LmStudioFleetState> {
  const listed = await probeFleet(endpoint).catch(() => null)
  const loaded = loadedFleetModels(listed ?? []).flatMap(({ id, arch }) => (isText(id) && id ? [{ id, arch }] : []))
  return {
    lanes: loaded.map(({ id, arch }) => ({
      device: deviceModelLabel(id),
      action: arch ? `${id} · ${arch}` : id,
      status: 'done',
    })),
    models: loaded.map(({ id }) => id),
    online: listed !== null,
    loading: false,
    endpoint,
  }
}

/** What the fleet has loaded. Without an endpoint, that of the pool. */
export function useLmStudioFleet(intervalMs = 5000, endpoint?: string, isEnabled = true): LmStudioFleetState {
  const [fleet, setFleet] = useState({ ...NO_FLEET, loading: true, endpoint: endpoint ?? '' })
  useEffect(() => {
    if (!isEnabled) return
    const take = (next: LmStudioFleetState) => setFleet((known) => keptIfSame(known, next))
    const where = endpoint ?? readFleetEndpoint()
    take({ ...NO_FLEET, loading: true, endpoint: endpoint ?? '' })
    return poll(intervalMs, async () => readFleet(await where), take)
  }, [intervalMs, endpoint, isEnabled])
  return isEnabled ? fleet : NO_FLEET
}

export function useShowLmStudioFleet(): boolean {
  const [isShown, setIsShown] = useState(false)
  useEffect(() => {
    const order = createAnswerOrder()
    const read = async () => {
      const isNews = order.ask()
      const setting = await window.desktopBridge.getSetting('showLmStudioFleet').catch(() => false)
      if (isNews()) setIsShown(setting === true)
    }
    const leave = onAppEvent('lmStudioFleetSettingChanged', read)
    void read()
    return () => {
      leave()
      order.overtake()
    }
  }, [])
  return isShown
}
