import { useState } from 'react'
import { useIntl } from 'react-intl'
import { peerDisplayName } from '../../../shared/engine-status/mac-names.ts'
import type { EngineKind } from '../../../shared/engine-status/measured-runs.ts'
import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { errorText } from '../../../shared/error-text.ts'
import type { RemoteServingStatus } from '../../../shared/protocol/mlx-engine/remote-serving.ts'
import { useCutGuard } from '../../serving/cut-guard/use-cut-guard.tsx'
import { mountModel, unmountModel } from '../../serving/local-engine/engine-client.ts'
import { MlxMountRefusedError } from '../../serving/local-engine/engine-errors.ts'
import { linkKeyOf, type Mac } from '../../serving/macs/mac.ts'
import { useMacs } from '../../serving/macs/use-macs.ts'
import { stopRemoteServing } from '../../serving/remote/stop-remote-serving.ts'
import { viewMessages as messages } from './messages.ts'

/** The last action, when it was a restart. Its engine can still fail while it loads. */
export interface Restart {
  macKey: string
  error: string | null
}

export type EngineActions = ReturnType<typeof useEngineActions>

export function useEngineActions(route: RemoteServingStatus | null) {
  const { formatMessage } = useIntl()
  const { guard, dialog } = useCutGuard()
  const self = useMacs((known) => known.self)
  const refreshStatus = useMacs((known) => known.refreshStatus)
  const describeError = useMacs((known) => known.describeError)
  const [engineBusy, setEngineBusy] = useState(false)
  const [mountError, setMountError] = useState<string | null>(null)
  const [remoteStopError, setRemoteStopError] = useState<string | null>(null)
  const [restart, setRestart] = useState<Restart | null>(null)

  async function run(
    mac: Mac,
    setError: (error: string | null) => void,
    work: () => Promise<void>,
    describe: (failure: unknown) => string,
  ) {
    setEngineBusy(true)
    setError(null)
    setRestart(null)
    let error: string | null = null
    try {
      await work()
    } catch (failure) {
      error = describe(failure)
      // This Mac's status tells of a refusal, and that has a notice of its own.
      if (!(mac.isSelf && failure instanceof MlxMountRefusedError)) setError(error)
    }
    // Until the new status is here, the screen would offer again what has just been done.
    await refreshStatus(mac.key)
    setEngineBusy(false)
    return error
  }

  const or = (fallback: string) => (failure: unknown) => redactRelayTokens(errorText(failure, fallback))

  function remount(mac: Mac, modelId: string | null | undefined) {
    if (!modelId) return
    const engines: EngineKind[] = mac.isSelf ? ['single'] : route?.peer === mac.key ? ['remote'] : []
    const work = async () => {
      await unmountModel(linkKeyOf(mac))
      await mountModel(modelId, linkKeyOf(mac))
    }
    void guard(engines, formatMessage(messages.remountAction), async () => {
      const error = await run(mac, setMountError, work, (failure) =>
        describeError(mac, or(formatMessage(messages.remountFailed))(failure)),
      )
      setRestart({ macKey: mac.key, error })
    })
  }

  return {
    dialog,
    engineBusy,
    mountError,
    remoteStopError,
    restart,
    remount,
    /** Answers whether the engine took the mount up. */
    mount: async (modelId: string) =>
      (await run(self, setMountError, () => mountModel(modelId), or(formatMessage(messages.mountNotDone)))) === null,
    unmount: () =>
      void guard(['single'], formatMessage(messages.unmountAction), () =>
        run(self, setMountError, () => unmountModel(), or(formatMessage(messages.unmountFailed))),
      ),
    stopRemote: () =>
      void guard(
        ['remote'],
        formatMessage(messages.stopRemoteAction, { peer: route ? peerDisplayName(route) : '—' }),
        () =>
          run(
            self,
            setRemoteStopError,
            () => stopRemoteServing().routeGone,
            or(formatMessage(messages.stopRemoteFailed)),
          ),
      ),
  }
}
