import { useState } from 'react'
import type { DurableLog } from './node-history-entry.tsx'

/** The whole of a lane's log, once somebody asks for it. */
export function useWholeLog(runDir: string, taskId: string, channel: 'thinking' | 'transcript') {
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
