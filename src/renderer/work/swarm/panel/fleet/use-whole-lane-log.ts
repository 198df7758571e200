import { useState } from 'react'
import type { DurableLog } from './node-history-entry.tsx'

/** Returns the whole log of a lane, which is only read on request. */
export function useWholeLaneLog(runDir: string, taskId: string, channel: 'thinking' | 'transcript') {
  const [log, setLog] = useState<DurableLog | null>()
  return {
    log,
    hasFailed: log === null,
    load: async () => {
      setLog(undefined)
      setLog(await window.desktopBridge.readSwarmActivityLog(runDir, taskId, channel).catch(() => null))
    },
    leave: () => setLog(undefined),
  }
}
