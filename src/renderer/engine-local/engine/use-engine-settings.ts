import { useCallback, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import { type EngineSettingsUpdate, readEngineSettings } from '../../serving/local-engine/engine-client.ts'
import { engineSettingsSaves, saveEngineSettings } from '../../serving/local-engine/save-engine-settings.ts'
import { linkKeyOf, type Mac, SELF_MAC_KEY } from '../../serving/macs/mac.ts'
import { useMacs } from '../../serving/macs/use-macs.ts'
import { viewMessages as messages } from './messages.ts'

/** `before` is what the form was made from, `after` the same with its edit. Answers what the Mac has stored. */
export type SaveSettings = (before: EngineSettingsUpdate, after: EngineSettingsUpdate) => Promise<MlxEngineSettings>

export type SaveMacSettings = (macKey: string, ...edit: Parameters<SaveSettings>) => ReturnType<SaveSettings>

interface SettingsRead {
  settings: MlxEngineSettings | null
  error: string | null
}

const UNREAD: SettingsRead = { settings: null, error: null }

/** A Mac's settings: read once, and then followed through the saves of this window. */
export function useEngineSettings(mac: Mac | null): SettingsRead {
  const { formatMessage } = useIntl()
  const [reads, setReads] = useState<ReadonlyMap<string, SettingsRead>>(new Map())
  const keep = useCallback((key: string, read: SettingsRead) => setReads((all) => new Map(all).set(key, read)), [])
  useEffect(
    () => engineSettingsSaves.add(({ nodeId, settings }) => keep(nodeId ?? SELF_MAC_KEY, { settings, error: null })),
    [keep],
  )

  const read = (mac && reads.get(mac.key)) ?? UNREAD
  const lacking = read.settings ? null : mac
  const describeError = useMacs((known) => known.describeError)
  const news = useMacs(({ factsOf }) => lacking && read.error && factsOf(lacking.key))
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a failure, any news of that Mac is a reason to ask again
  useEffect(() => {
    if (!lacking) return
    let isAwaited = true
    const take = (read: SettingsRead) => isAwaited && keep(lacking.key, read)
    readEngineSettings(linkKeyOf(lacking)).then(
      (settings) => take({ settings, error: null }),
      (failure) =>
        take({
          settings: null,
          error: describeError(lacking, errorText(failure, formatMessage(messages.settingsFailed))),
        }),
    )
    return () => {
      isAwaited = false
    }
  }, [lacking, news])
  return read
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
