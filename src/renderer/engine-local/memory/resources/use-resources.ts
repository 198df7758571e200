import { useCallback, useEffect, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import type { ResourceKey } from '../../../../shared/memory/resource-fields.ts'
import type { ResourcesReport } from '../../../../shared/protocol/resources.ts'
import { createAnswerOrder } from '../../../stores/answer-order.ts'
import { DEFAULT_HOLD_SECONDS, resourceNumber } from './resource-rules.ts'
import { type JobChoice, readResources, writeResourceSetting } from './resources-client.ts'

/** The report, and what changes it. Each answer is the whole new state, so only the newest one counts. */
export function useResources() {
  const [report, setReport] = useState<ResourcesReport>()
  const [job, setJob] = useState<JobChoice>({})
  const [readError, setReadError] = useState<string>()
  const [saveError, setSaveError] = useState<string>()
  const [writes, setWrites] = useState(0)
  const [lastHold, setLastHold] = useState(DEFAULT_HOLD_SECONDS)
  const [order] = useState(createAnswerOrder)

  const take = useCallback((answer: ResourcesReport) => {
    setReport(answer)
    setReadError(undefined)
    const hold = resourceNumber(answer, 'mem_reserve_s')
    if (hold > 0) setLastHold(hold)
  }, [])

  const read = useCallback(() => {
    const isNews = order.ask()
    setReadError(undefined)
    return readResources(job).then(
      (answer) => isNews() && take(answer),
      (error) => isNews() && setReadError(errorText(error)),
    )
  }, [job, order, take])
  useEffect(() => void read(), [read])

  const write = (key: ResourceKey, value: unknown) => {
    const isNews = order.ask()
    setWrites((count) => count + 1)
    setSaveError(undefined)
    // A write that fails brings no report, so a read that is still on its way counts.
    writeResourceSetting(key, value, job)
      .then((answer) => isNews() && take(answer))
      .catch((error) => setSaveError(errorText(error)))
      .finally(() => setWrites((count) => count - 1))
  }

  return { report, job, setJob, readError, saveError, isSaving: writes > 0, lastHold, read, write }
}

/** What the rows of the card are given, once there is a report. */
export type Resources = ReturnType<typeof useResources> & {
  report: ResourcesReport
  nameOf: (nodeId: string) => string
}
