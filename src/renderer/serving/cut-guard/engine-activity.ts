import { useEffect, useState } from 'react'
import { type EngineSnapshot, isEngineSnapshot } from '../../../shared/engine-status/engine-snapshot.ts'
import { type InFlightSummary, inFlightSummary } from '../../../shared/engine-status/in-flight-summary.ts'
import { keptIfSame } from '../../../shared/kept-if-same.ts'

/** What the engine does at this moment, as the main process knows it; null when it cannot tell. */
export async function readEngineActivity(): Promise<EngineSnapshot | null> {
  try {
    return await window.desktopBridge.mlxEngineActivity()
  } catch {
    return null
  }
}

/** The requests that the engine is answering. */
export function useEngineInflight(): InFlightSummary | null {
  const [inflight, setInflight] = useState<InFlightSummary | null>(null)
  useEffect(() => {
    let isReadWanted = true
    const take = (snapshot: EngineSnapshot | null) => {
      isReadWanted = false
      setInflight((known) => keptIfSame(known, inFlightSummary(snapshot)))
    }
    const hear = (_: unknown, snapshot: unknown) => isEngineSnapshot(snapshot) && take(snapshot)
    window.desktopBridge.on('mlx-engine-snapshot', hear)
    void readEngineActivity().then((snapshot) => isReadWanted && take(snapshot))
    return () => {
      isReadWanted = false
      window.desktopBridge.off('mlx-engine-snapshot', hear)
    }
  }, [])
  return inflight
}
