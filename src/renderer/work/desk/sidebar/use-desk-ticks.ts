import { useCallback, useState } from 'react'
import type { VevevTickRecord } from '../../../../shared/agent-desk/desk-records.ts'

/** What was read of a desk's ticks for its row. */
export interface DeskTicks {
  /** The newest first */
  ticks: readonly VevevTickRecord[]
  loading: boolean
  loaded: boolean
  error: boolean
}

const NOTHING_READ: DeskTicks = { ticks: [], loading: false, loaded: false, error: false }

/** The ticks of the desks whose rows are open, by folder. */
export function useDeskTicks() {
  const [known, setKnown] = useState<ReadonlyMap<string, DeskTicks>>(new Map())
  const load = useCallback(async (dir: string) => {
    const change = (changed: Partial<DeskTicks>) =>
      setKnown((before) => new Map(before).set(dir, { ...(before.get(dir) ?? NOTHING_READ), ...changed }))
    change({ loading: true, error: false })
    try {
      const { ticks } = await window.desktopBridge.vevevWorkRead(dir)
      change({ ticks: ticks.toSorted((a, b) => b.tick - a.tick), loading: false, loaded: true })
    } catch (error) {
      console.error('Failed to read the desk:', error)
      change({ loading: false, error: true })
    }
  }, [])
  return { known, load }
}
