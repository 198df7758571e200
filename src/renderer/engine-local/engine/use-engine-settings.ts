import { useCallback, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { useReadAgainWhen } from '../../engine/reads/use-read-again-when.ts'
import { type EngineSettingsUpdate, readEngineSettings } from '../../serving/local-engine/engine-client.ts'
import { engineSettingsKey, saveEngineSettings } from '../../serving/local-engine/save-engine-settings.ts'
import { linkKeyOf, type Mac, SELF_MAC_KEY } from '../../serving/macs/mac.ts'
import { useMacs } from '../../serving/macs/use-macs.ts'
import { viewMessages as messages } from './messages.ts'

/** `before` is what the form was made from, `after` the same with its edit. Answers what the Mac has stored. */
export type SaveSettings = (before: EngineSettingsUpdate, after: EngineSettingsUpdate) => Promise<MlxEngineSettings>

export type SaveMacSettings = (macKey: string, ...edit: Parameters<SaveSettings>) => ReturnType<SaveSettings>

interface SettingsRead {
  settings: MlxEngineSettings | null
  /** Why there are none. */
  error: string | null
}

/** A Mac's settings, as they were last read or saved. */
export function useEngineSettings(mac: Mac | null): SettingsRead {
  const { formatMessage } = useIntl()
  const nodeId = mac && linkKeyOf(mac)
  const { data, error, again } = useRead(mac && engineSettingsKey(nodeId), () => readEngineSettings(nodeId), {
    onFocus: mac?.isSelf,
  })
  // A mount makes its model that of the settings, whoever has asked for it.
  const status = useMacs(({ factsOf }) => (mac ? factsOf(mac.key).status : null))
  useReadAgainWhen(`${nodeId} ${status?.state} ${status?.modelId}`, ...engineSettingsKey(nodeId))
  // Whoever comes back to a Mac finds its form as it was.
  const [known, setKnown] = useState<ReadonlyMap<string, MlxEngineSettings>>(new Map())
  if (mac && data && known.get(mac.key) !== data) setKnown(new Map(known).set(mac.key, data))
  const settings = data ?? (mac && known.get(mac.key)) ?? null

  // After a failure, any news of that Mac is a reason to ask again.
  const news = useMacs(({ factsOf }) => mac && error !== undefined && factsOf(mac.key))
  useEffect(() => {
    if (news) void again()
  }, [news, again])

  const describeError = useMacs((all) => all.describeError)
  if (settings || !mac || error === undefined) return { settings, error: null }
  return { settings, error: describeError(mac, errorText(error, formatMessage(messages.settingsFailed))) }
}

export function useSaveSettings(): SaveMacSettings {
  const refreshStatus = useMacs((known) => known.refreshStatus)
  return useCallback(
    async (macKey, before, after) => {
      // By the key alone: the edit of a Mac that has just left the list must fail, not land in this Mac's settings.
      const saved = await saveEngineSettings(before, after, macKey === SELF_MAC_KEY ? null : macKey)
      void refreshStatus(macKey)
      return saved
    },
    [refreshStatus],
  )
}
