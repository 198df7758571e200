import type { IntlShape } from 'react-intl'
import { errorText } from '../../../../shared/error-text.ts'
import type { LinkPath, ReplicaProgress } from '../../../../shared/protocol/mlx-engine/copies.ts'
import { tellChange } from '../../../engine/reads/reads.ts'
import { createMapStore } from '../../../stores/map-store.ts'
import { createKeyedReads } from '../keyed-reads.ts'
import { linkKeyOf, type Mac } from '../mac.ts'
import { describeMacError } from '../mac-texts.ts'
import { macsMessages as messages } from '../messages.ts'
import { cancelReplica, readReplicaProgress, replicateModel } from '../replica-client.ts'
import type { Roster } from '../roster.ts'
import {
  type CopyJob,
  copyJobKey,
  copyRate,
  isCopyActive,
  isUnderWay,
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

interface Awaited {
  /** The copies of the page that follows it to its end, also when that page is left. */
  followedIn: object
  resolve: (hasLanded: boolean) => void
  reject: (reason: Error) => void
}

/** Who waits for the end of a copy, by its key. The window's: another page may show the copy meanwhile, or cancel it. */
const awaited = new Map<string, Awaited>()

function endWait(key: string, tell: (waiting: Awaited) => void) {
  const waiting = awaited.get(key)
  awaited.delete(key)
  if (waiting) tell(waiting)
}
const giveUpWait = (key: string) => endWait(key, ({ resolve }) => resolve(false))

interface Surroundings {
  roster: Roster
  linkBetween: (fromKey: string, toKey: string) => LinkPath | null
  intl: IntlShape
}

/** Copies of models between Macs, from their start to their end, also across a reload. */
export function createCopies({ roster, linkBetween, intl }: Surroundings) {
  const copies = createMapStore<CopyJob>()
  const attempts = new Map<string, Attempt>()
  const reads = createKeyedReads('the progress of a copy', PROGRESS_POLL_MS)
  let isStarted = false

  const active = () => [...copies.get().values()].filter(isCopyActive)

  /** Of a copy that was begun elsewhere, only the address from which it comes tells the sender. */
  function withProgress(job: CopyJob, progress: ReplicaProgress): CopyJob {
    const address = progress.sourceUrl.split(/[:/]+/)
    const isSender = ({ key }: Mac) => address.includes(linkBetween(key, job.toKey)?.local.ipv4 ?? '-')
    return { ...job, progress, fromKey: job.fromKey || (roster.macs.get().find(isSender)?.key ?? '') }
  }

  function add(job: CopyJob, isStarting: boolean): Attempt {
    const attempt = { isStarting, isCancelled: false, emptyAnswers: 0 }
    attempts.set(job.key, attempt)
    copies.put(job.key, job)
    return attempt
  }

  function fail(key: string, attempt: Attempt, error: string) {
    if (attempts.get(key) !== attempt) return
    copies.put(key, { ...copies.at(key)!, error })
    endWait(key, ({ reject }) => reject(new Error(error)))
  }

  function dismissCopy(key: string) {
    giveUpWait(key)
    attempts.delete(key)
    copies.put(key, undefined)
  }

  async function offer(job: CopyJob, from: Mac, targetNodeId: string) {
    const attempt = add(job, true)
    try {
      // macOS asks for the local network only when the application itself has used it.
      await window.desktopBridge.touchLocalNetwork()
      if (attempt.isCancelled) return
      // Somebody may have begun it elsewhere a moment ago.
      const known = await readReplicaProgress(job.modelId, targetNodeId).catch(() => null)
      if (!known || !isUnderWay(known)) await replicateModel(job.modelId, targetNodeId, linkKeyOf(from))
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
    giveUpWait(key)
    attempt.isCancelled = true
    try {
      await cancelReplica(job.modelId, nodeId)
    } catch (error) {
      fail(key, attempt, errorText(error, intl.formatMessage(messages.cancelFailed)))
    }
  }

  /** Answers whether a copy that runs has landed, or was given up. Fails with the reason when the copy does. */
  function whenCopied(key: string): Promise<boolean> {
    giveUpWait(key)
    return new Promise((resolve, reject) => awaited.set(key, { followedIn: copies, resolve, reject }))
  }

  const isAwaitedHere = (key: string) => awaited.get(key)?.followedIn === copies
  /** Once the page is left, only for those who wait. */
  const followed = () => active().filter(({ key }) => isStarted || isAwaitedHere(key))

  async function follow({ key, modelId, toKey }: CopyJob) {
    const [attempt, to] = [attempts.get(key)!, roster.macByKey(toKey)]
    const nodeId = to?.nodeId
    if (!nodeId || reads.isRunning(key) || (attempt.isStarting && !attempt.isCancelled)) return
    const read = await reads.read(key, () => readReplicaProgress(modelId, nodeId))
    if (!read?.ok || attempts.get(key) !== attempt) return
    const progress = read.value
    attempt.emptyAnswers = progress ? 0 : attempt.emptyAnswers + 1
    if (!progress) {
      if (attempt.isCancelled) dismissCopy(key)
      else if (attempt.emptyAnswers >= LOST_AFTER_ANSWERS)
        fail(key, attempt, intl.formatMessage(messages.copyLost, { name: to.name }))
      return
    }
    const known = copies.at(key)!
    const job = withProgress(known, progress)
    copies.put(key, job)
    // The folder has a part of the model now, or all of it, or nothing any more.
    if (progress.state !== known.progress?.state) tellChange('engine-models')
    if (isCopyActive(job)) return
    if (progress.state === 'done') rememberCopyRate(job, progress)
    if (!isAwaitedHere(key)) return
    endWait(key, ({ resolve, reject }) =>
      progress.state === 'failed' ? reject(new Error(progress.error || '—')) : resolve(progress.state === 'done'),
    )
  }

  /** Follows a copy that another window has begun, or the other Mac, of a model that is not whole there. */
  async function takeUp({ key: toKey, nodeId }: Mac, modelId: string) {
    const key = copyJobKey(modelId, toKey)
    const known = copies.at(key)
    if (!nodeId || (known && isCopyActive(known))) return
    const read = await reads.read(key, () => readReplicaProgress(modelId, nodeId))
    if (!read?.ok || !read.value || !isUnderWay(read.value) || copies.at(key) !== known) return
    add(withProgress(newCopyJob(modelId, '', toKey, read.value.link), read.value), false)
  }

  function start() {
    isStarted = true
    for (const job of rememberedCopies()) if (!copies.at(job.key)) add(job, false)
    const stopRemembering = copies.subscribe(() => rememberCopies(active()))
    const stopPolling = startProgressPoll(
      copies,
      () => followed().length > 0,
      () => followed().forEach(follow),
    )
    return () => {
      isStarted = false
      stopRemembering()
      if (followed().length === 0) stopPolling()
    }
  }

  return { copies, actions: { copy, cancelCopy, dismissCopy, whenCopied, copyRate }, takeUp, start }
}
