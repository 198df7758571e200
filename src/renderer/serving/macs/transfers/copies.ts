import type { IntlShape } from 'react-intl'
import { errorText } from '../../../../shared/error-text.ts'
import type { LinkPath } from '../../../../shared/protocol/mlx-engine/copies.ts'
import { createMapStore } from '../../../stores/map-store.ts'
import { createKeyedReads } from '../keyed-reads.ts'
import { linkKeyOf, type Mac } from '../mac.ts'
import { describeMacError } from '../mac-texts.ts'
import { macsMessages as messages } from '../messages.ts'
import { cancelReplica, readReplicaProgress, replicateModel } from '../replica-client.ts'
import type { Roster } from '../roster.ts'
import {
  type CopyJob,
  copyRate,
  isCopyActive,
  newCopyJob,
  rememberCopies,
  rememberCopyRate,
  rememberedCopies,
} from './copy-job.ts'
import { PROGRESS_POLL_MS, startProgressPoll } from './progress-poll.ts'

/** An engine forgets its copies when it restarts. */
const LOST_AFTER_ANSWERS = 10

/** One try at a job. A new copy under the same key is a new try, of which the old one's answers say nothing. */
interface Attempt {
  /** Until the source has made its offer, the progress is still that of an earlier copy. */
  isStarting: boolean
  isCancelled: boolean
  emptyAnswers: number
}

/** A step that has to wait asks again whether the page that wanted it is still there. */
type WhenCopied = (isPageOpen: () => boolean) => void

interface Surroundings {
  roster: Roster
  linkBetween: (fromKey: string, toKey: string) => LinkPath | null
  refreshModels: (key: string) => unknown
  intl: IntlShape
}

/** Copies of models between Macs, from their start to their end, also across a reload. */
export function createCopies({ roster, linkBetween, refreshModels, intl }: Surroundings) {
  const copies = createMapStore<CopyJob>()
  const attempts = new Map<string, Attempt>()
  const whenDone = new Map<string, WhenCopied>()
  const reads = createKeyedReads('the progress of a copy', PROGRESS_POLL_MS)
  let isStarted = false

  const active = () => [...copies.get().values()].filter(isCopyActive)

  function add(job: CopyJob, isStarting: boolean): Attempt {
    const attempt = { isStarting, isCancelled: false, emptyAnswers: 0 }
    attempts.set(job.key, attempt)
    copies.put(job.key, job)
    return attempt
  }

  function fail(key: string, attempt: Attempt, error: string) {
    if (attempts.get(key) !== attempt) return
    whenDone.delete(key)
    copies.put(key, { ...copies.at(key)!, error })
  }

  function dismissCopy(key: string) {
    whenDone.delete(key)
    attempts.delete(key)
    copies.put(key, undefined)
  }

  async function offer(job: CopyJob, from: Mac, targetNodeId: string) {
    const attempt = add(job, true)
    try {
      // macOS asks for the local network only when the application itself has used it.
      await window.desktopBridge.touchLocalNetwork()
      if (attempt.isCancelled) return
      await replicateModel(job.modelId, targetNodeId, linkKeyOf(from))
      // The cancel may have reached the receiver before the copy did.
      if (attempt.isCancelled && (attempts.get(job.key) ?? attempt) === attempt)
        await cancelReplica(job.modelId, targetNodeId)
    } catch (error) {
      fail(job.key, attempt, describeMacError(intl, from, errorText(error, intl.formatMessage(messages.copyFailed))))
    } finally {
      attempt.isStarting = false
    }
  }

  /** Whether it was begun: without a path between the two Macs nothing happens. */
  function copy(modelId: string, fromKey: string, toKey: string): boolean {
    const from = roster.macByKey(fromKey)
    const targetNodeId = roster.macByKey(toKey)?.nodeId
    const link = linkBetween(fromKey, toKey)
    if (!from || !targetNodeId || !link) return false
    void offer(newCopyJob(modelId, fromKey, toKey, link.kind), from, targetNodeId)
    return true
  }

  async function cancelCopy(key: string) {
    const [job, attempt] = [copies.at(key), attempts.get(key)]
    if (!job || !attempt) return
    const nodeId = roster.macByKey(job.toKey)?.nodeId
    // Its Mac has left the list and can be asked nothing. As a failed copy it can at least be dismissed.
    if (!nodeId) return fail(key, attempt, intl.formatMessage(messages.cancelFailed))
    whenDone.delete(key)
    attempt.isCancelled = true
    try {
      await cancelReplica(job.modelId, nodeId)
    } catch (error) {
      fail(key, attempt, errorText(error, intl.formatMessage(messages.cancelFailed)))
    }
  }

  /** One callback for each copy, called when it has landed and dropped when it will not. Answers what takes it back. */
  function whenCopied(key: string, callback: WhenCopied) {
    whenDone.set(key, callback)
    return () => {
      if (whenDone.get(key) === callback) whenDone.delete(key)
    }
  }

  const isCopyAwaited = (key: string) => whenDone.has(key)

  async function follow({ key, modelId, toKey }: CopyJob) {
    const [attempt, to] = [attempts.get(key)!, roster.macByKey(toKey)]
    const nodeId = to?.nodeId
    if (!nodeId || reads.isRunning(key) || (attempt.isStarting && !attempt.isCancelled)) return
    const read = await reads.read(key, () => readReplicaProgress(modelId, nodeId))
    if (!read?.ok || !isStarted || attempts.get(key) !== attempt) return
    const progress = read.value
    attempt.emptyAnswers = progress ? 0 : attempt.emptyAnswers + 1
    if (!progress) {
      if (attempt.isCancelled) dismissCopy(key)
      else if (attempt.emptyAnswers >= LOST_AFTER_ANSWERS)
        fail(key, attempt, intl.formatMessage(messages.copyLost, { name: to.name }))
      return
    }
    const job = { ...copies.at(key)!, progress }
    const landed = whenDone.get(key)
    if (!isCopyActive(job)) {
      whenDone.delete(key)
      // However it ended, the folder has changed: the model has landed, or a part of it is left or gone.
      refreshModels(toKey)
    }
    copies.put(key, job)
    if (progress.state !== 'done') return
    rememberCopyRate(job, progress)
    landed?.(() => isStarted)
  }

  function start() {
    isStarted = true
    for (const job of rememberedCopies()) if (!copies.at(job.key)) add(job, false)
    const stopRemembering = copies.subscribe(() => rememberCopies(active()))
    const stopPolling = startProgressPoll(
      copies,
      () => active().length > 0,
      () => active().forEach(follow),
    )
    return () => {
      isStarted = false
      stopRemembering()
      stopPolling()
    }
  }

  return { copies, actions: { copy, cancelCopy, dismissCopy, whenCopied, isCopyAwaited, copyRate }, start }
}
