import { useCallback, useEffect, useState } from 'react'
import { keptIfSame } from '../../../../shared/kept-if-same.ts'
import { filledIn } from '../../../../shared/protocol/filled-in.ts'
import { type LinkAuth, type LinkHealth, LinkStatus } from '../../../../shared/protocol/link.ts'
import {
  connectLink,
  disconnectLink,
  logoutLink,
  readLinkHealth,
  readLinkStatus,
  requestLinkCode,
  verifyLinkCode,
} from '../../../serving/link/link-client.ts'
import { linkErrorText, linkFailureText } from '../../../serving/link/link-errors.ts'
import { answerInTime, LONG_WAIT_MS } from '../../../stores/answer-in-time.ts'
import { createAnswerOrder } from '../../../stores/answer-order.ts'
import { boundedRead, pollReadLimit } from '../../../stores/polled-store.ts'
import { startVisibilityInterval } from '../../../stores/visibility-interval.ts'

const POLL_MS = 3000
const FAILED_READS_UNTIL_STALE = 3

type Action = 'submitting' | 'connecting' | 'disconnecting' | 'reconnecting' | 'loggingOut'

interface Notes {
  signInError?: string
  connectError?: string
  /** Why this Mac is still on the mesh, or still signed in. */
  leaveError?: { of: 'disconnectFailed' | 'logOutFailed'; text: string }
  audienceSyncFailed?: boolean
}

/** The Link's state as the engine tells it, and all that the person can do to it. */
export function useLinkSession(refreshLink: () => Promise<unknown>) {
  const [order] = useState(createAnswerOrder)
  const [status, setStatus] = useState<LinkStatus>()
  const [failedReads, setFailedReads] = useState<{ count: number; error: string }>()
  const [health, setHealth] = useState<LinkHealth>()
  const [running, setRunning] = useState<Partial<Record<Action, boolean>>>({})
  const [notes, setNotes] = useState<Notes>({})
  const note = (changed: Notes) => setNotes((before) => ({ ...before, ...changed }))

  const readStatus = useCallback(async () => {
    const isNews = order.ask()
    try {
      const read = await boundedRead(readLinkStatus(), 'the Link status', pollReadLimit(POLL_MS))
      if (!isNews()) return
      setStatus((before) => (before ? keptIfSame(before, read) : read))
      setFailedReads(undefined)
    } catch (error) {
      if (isNews()) setFailedReads((before) => ({ count: (before?.count ?? 0) + 1, error: linkErrorText(error) }))
    }
  }, [order])

  useEffect(() => {
    readLinkHealth().then(setHealth, () => setHealth(undefined))
    let isReading = false
    return startVisibilityInterval(POLL_MS, async (isHidden) => {
      if (isHidden || isReading) return
      isReading = true
      await readStatus()
      isReading = false
    })
  }, [readStatus])

  const state = status?.auth.state
  // biome-ignore lint/correctness/useExhaustiveDependencies: the roster follows each change of the state
  useEffect(() => void refreshLink(), [state, refreshLink])

  /** What an action has brought is newer than any read that is still on its way. */
  const show = (next: LinkStatus) => {
    order.overtake()
    setStatus(next)
  }
  const expect = (auth: LinkAuth) => {
    show(filledIn(LinkStatus, { auth, mesh: status?.mesh, nodeCount: status?.nodeCount }))
    void readStatus()
  }
  const run = async (action: Action, work: () => Promise<void>, failed: (error: unknown) => Notes) => {
    setRunning((before) => ({ ...before, [action]: true }))
    try {
      await answerInTime(work(), LONG_WAIT_MS)
      return true
    } catch (error) {
      note(failed(error))
      return false
    } finally {
      setRunning((before) => ({ ...before, [action]: false }))
    }
  }
  const signIn = (step: () => Promise<void>) => {
    note({ signInError: undefined })
    return run('submitting', step, (error) => ({ signInError: linkFailureText(error) }))
  }
  const leave = async () => {
    note({ leaveError: undefined })
    return disconnectLink()
  }
  const connectFailed = (error: unknown): Notes => ({ connectError: linkFailureText(error) })
  const disconnectFailed = (error: unknown): Notes => ({
    leaveError: { of: 'disconnectFailed', text: linkErrorText(error) },
  })

  const onLinkChanged = async () => {
    await readStatus()
    await refreshLink()
  }

  return {
    status,
    health,
    statusError: failedReads?.error,
    stale: (failedReads?.count ?? 0) >= FAILED_READS_UNTIL_STALE,
    ...running,
    ...notes,
    onLinkChanged,

    requestCode: (address: string) =>
      signIn(async () => {
        const { email, expiresInSeconds } = await requestLinkCode(address)
        const expiresAt = new Date(Date.now() + expiresInSeconds * 1000).toISOString()
        expect({ state: 'codeSent', email: email || address, expiresAt })
      }),

    verify: (address: string, code: string) =>
      signIn(async () => {
        const { email, audienceSync } = await verifyLinkCode(address, code)
        note({ audienceSyncFailed: audienceSync === 'failed', connectError: undefined, leaveError: undefined })
        expect({ state: 'loggedIn', email: email || address })
      }),

    connect: async () => {
      note({ connectError: undefined, leaveError: undefined })
      if (status && 'email' in status.auth) show({ ...status, auth: { state: 'connecting', email: status.auth.email } })
      await run('connecting', async () => show(await connectLink()), connectFailed)
      void readStatus()
    },

    disconnect: () =>
      run(
        'disconnecting',
        async () => {
          show(await leave())
          note({ connectError: undefined })
        },
        disconnectFailed,
      ),

    reconnect: async () => {
      let failed = disconnectFailed
      const leaveAndJoin = async () => {
        await leave()
        failed = connectFailed
        show(await connectLink())
      }
      await run('reconnecting', leaveAndJoin, (error) => failed(error))
      await onLinkChanged()
    },

    logOut: (wipe: boolean) =>
      run(
        'loggingOut',
        async () => {
          show(await logoutLink(wipe))
          setNotes({})
        },
        (error) => ({ leaveError: { of: 'logOutFailed', text: linkErrorText(error) } }),
      ),
  }
}
