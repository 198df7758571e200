import { useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import type { ResourceKey } from '../../../../shared/memory/resource-fields.ts'
import type { ResourcesReport } from '../../../../shared/protocol/resources.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { DEFAULT_HOLD_SECONDS, resourceNumber } from './resource-rules.ts'
import { type JobChoice, readResources, writeResourceSetting } from './resources-client.ts'

/** The report, and what changes it. The answer to a change is the whole new state. */
export function useResources() {
  const [job, setJob] = useState<JobChoice>({})
  const read = useRead(['resources', job], () => readResources(job), { keepsEarlier: true })
  const { data: report, error: readError } = read
  const [saveError, setSaveError] = useState<string>()
  const [writes, setWrites] = useState(0)
  const [lastHold, setLastHold] = useState(DEFAULT_HOLD_SECONDS)
  const hold = report ? resourceNumber(report, 'mem_reserve_s') : 0
  if (hold > 0 && hold !== lastHold) setLastHold(hold)

  const write = (key: ResourceKey, value: unknown) => {
    setWrites((count) => count + 1)
    setSaveError(undefined)
    // A write that fails brings no report, so a read that is still on its way counts.
    writeResourceSetting(key, value, job)
      .then((answer) => read.take(() => answer))
      .catch((error) => setSaveError(errorText(error)))
      .finally(() => setWrites((count) => count - 1))
  }

  return {
    report,
    job,
    setJob,
    readError: readError === undefined ? undefined : errorText(readError),
    saveError,
    isSaving: writes > 0,
    lastHold,
    read: read.again,
    write,
  }
}

/** What the rows of the card are given, once there is a report. */
export type Resources = ReturnType<typeof useResources> & {
  report: ResourcesReport
  nameOf: (nodeId: string) => string
}
