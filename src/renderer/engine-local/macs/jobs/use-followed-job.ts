import { useEffect, useRef, useState } from 'react'
import type { RemoteJob } from '../../../../shared/protocol/link.ts'
import { cancelRemoteJob, readRemoteJob, readRemoteJobLog } from '../../../serving/link/link-client.ts'
import { linkRefusalReason } from '../../../serving/link/link-errors.ts'
import { createAnswerOrder } from '../../../stores/answer-order.ts'
import { boundedRead, pollReadLimit } from '../../../stores/polled-store.ts'
import { isJobEnded } from './job-rules.ts'

const READ_EVERY_MS = 2000

const inTime = <T>(read: Promise<T>) => boundedRead(read, 'the job', pollReadLimit(READ_EVERY_MS))

/** One job and its log, read until both have ended. */
export function useFollowedJob(target: string, brief: RemoteJob) {
  const jobId = brief.job_id
  const [read, setRead] = useState<RemoteJob>()
  const [log, setLog] = useState('')
  const [readError, setReadError] = useState<string>()
  const [cancelError, setCancelError] = useState<string>()
  const order = useRef(createAnswerOrder())

  useEffect(() => {
    let isGone = false
    let isReading = false
    let chunk = { next: 0, done: false }
    const tick = async () => {
      // A second read beside a slow one would bring the same lines again.
      if (isReading) return
      isReading = true
      try {
        const isNews = order.current.ask()
        const job = await inTime(readRemoteJob(target, jobId))
        if (isGone) return
        if (isNews()) setRead(job)
        if (!chunk.done) {
          const { data, ...place } = await inTime(readRemoteJobLog(target, jobId, chunk.next))
          if (isGone) return
          chunk = place
          setLog((before) => before + data)
        }
        setReadError(undefined)
        if (chunk.done && isJobEnded(job)) clearInterval(timer)
      } catch (error) {
        if (!isGone) setReadError(linkRefusalReason(error))
      }
      isReading = false
    }
    const timer = setInterval(tick, READ_EVERY_MS)
    setRead(undefined)
    setLog('')
    void tick()
    return () => {
      isGone = true
      clearInterval(timer)
    }
  }, [target, jobId])

  const cancel = async () => {
    setCancelError(undefined)
    try {
      const job = await cancelRemoteJob(target, jobId)
      order.current.overtake()
      setRead(job)
    } catch (error) {
      setCancelError(linkRefusalReason(error))
    }
  }

  return { job: read ? { ...read, job_id: jobId } : brief, log, error: cancelError ?? readError, cancel }
}
