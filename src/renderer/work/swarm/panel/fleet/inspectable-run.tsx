import { createContext, lazy, type ReactNode, Suspense, useCallback, useState } from 'react'
import type { SwarmRunView } from '../../run-view.ts'

const RunInspector = lazy(() => import('./run-inspector.tsx'))

export interface InspectedLane {
  device: string
  /** Empty for a node without a task. */
  taskId: string
}

export const InspectLaneContext = createContext<((lane: InspectedLane) => void) | null>(null)

/**
 * Lets the user inspect a node of a run. This component is above the places that show the run's panel, because the
 * panel moves when the run ends, and that must not close the inspector.
 */
export function InspectableRun({
  run,
  workingDir,
  isSeen = true,
  children,
}: {
  run: SwarmRunView
  workingDir: string | undefined
  isSeen?: boolean
  children: ReactNode
}) {
  const { runId, present } = run
  const [inspected, setInspected] = useState<InspectedLane & Pick<SwarmRunView, 'runId'>>()
  const inspect = useCallback((lane: InspectedLane) => setInspected({ ...lane, runId }), [runId])
  return (
    <InspectLaneContext value={inspect}>
      {children}
      {isSeen && present && inspected?.runId === runId && (
        <Suspense>
          <RunInspector
            run={run}
            workingDir={workingDir}
            inspected={inspected}
            onClose={() => setInspected(undefined)}
          />
        </Suspense>
      )}
    </InspectLaneContext>
  )
}
