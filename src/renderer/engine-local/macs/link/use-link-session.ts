import { useEffect, useState } from 'react'
import { filledIn } from '../../../../shared/protocol/filled-in.ts'
import { type LinkAuth, LinkStatus } from '../../../../shared/protocol/link.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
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
import { createPolledStore } from '../../../stores/polled-store.ts'
import { useEveryRead } from '../../../stores/use-every-read.ts'
import { usePolledSnapshot } from '../../../stores/use-polled-snapshot.ts'

const POLL = { intervalMs: 3000 }
const FAILED_READS_UNTIL_STALE = 3

type Action = 'submitting' | 'connecting' | 'disconnecting' | 'reconnecting' | 'loggingOut'

interface Notes {
  signInError?: string
  connectError?: string
  /** Why this Mac is still on the mesh, or still signed in. */
  leaveError?: { of: 'disconnectFailed' | 'logOutFailed'; text: string }
  audienceSyncFailed?: boolean
}

const statusStore = createPolledStore(readLinkStatus, { what: 'the Link status' })

/** The Link's state as the engine tells it, and all that the person can do to it. */
export function useLinkSession(refreshLink: () => Promise<unknown>) {
  const read = usePolledSnapshot(statusStore, POLL)
  const status = read?.last
  const [failedReads, setFailedReads] = useState(0)
  useEveryRead(statusStore, POLL, ({ failed }) => setFailedReads((count) => (failed ? count + 1 : 0)))
  const { data: health } = useRead(['link-health'], readLinkHealth)
  const [running, setRunning] = useState<Partial<Record<Action, boolean>>>({})
  const [notes, setNotes] = useState<Notes>({})
  const note = (changed: Notes) => setNotes((before) => ({ ...before, ...changed }))

  const state = status?.auth.state
  // biome-ignore lint/correctness/useExhaustiveDependencies: the roster follows each change of the state
  useEffect(() => void refreshLink(), [state, refreshLink])

  const expect = (auth: LinkAuth) => {
    statusStore.take(filledIn(LinkStatus, { auth, mesh: status?.mesh, nodeCount: status?.nodeCount }))
    void statusStore.refresh()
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
    await statusStore.refresh()
    await refreshLink()
  }

  return {
    status,
    health,
    statusError: read?.failed ? linkErrorText(read.error) : undefined,
    stale: failedReads >= FAILED_READS_UNTIL_STALE,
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
      if (status && 'email' in status.auth)
        statusStore.take({ ...status, auth: { state: 'connecting', email: status.auth.email } })
      await run('connecting', async () => statusStore.take(await connectLink()), connectFailed)
      void statusStore.refresh()
    },

    disconnect: () =>
      run(
        'disconnecting',
        async () => {
          statusStore.take(await leave())
          note({ connectError: undefined })
        },
        disconnectFailed,
      ),

    reconnect: async () => {
      let failed = disconnectFailed
      const leaveAndJoin = async () => {
        await leave()
        failed = connectFailed
        statusStore.take(await connectLink())
      }
      await run('reconnecting', leaveAndJoin, (error) => failed(error))
      await onLinkChanged()
    },

    logOut: (wipe: boolean) =>
      run(
        'loggingOut',
        async () => {
          statusStore.take(await logoutLink(wipe))
          setNotes({})
        },
        (error) => ({ leaveError: { of: 'logOutFailed', text: linkErrorText(error) } }),
      ),
  }
}
