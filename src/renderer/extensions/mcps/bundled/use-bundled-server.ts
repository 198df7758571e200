import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { BundledMcpDescriptor } from '../../../../shared/channels.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { inspectMcpServer } from '../../../engine/extensions/extension-calls.ts'
import type { ListedExtensionConfig } from '../../../engine/extensions/extension-config.ts'
import { type ReadKey, takeRead } from '../../../engine/reads/reads.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { useConfig } from '../../../foundation/config/config-provider.tsx'
import { useConfirm } from '../../../foundation/kit/use-confirm.tsx'
import { useKeptFocus } from '../../../foundation/kit/use-kept-focus.ts'
import { answerInTime } from '../../../stores/answer-in-time.ts'
import { mayReplaceSecrets } from '../editor/form-secrets.ts'
import { inspectInTime } from '../inspect-in-time.ts'
import { bundledServerConfig, savedSecretNames } from './bundled-server-config.ts'
import { plainSettingsOf, type ServerKind, secretSettingsOf } from './server-settings.ts'

const NOT_LOADED = 'Saved settings could not be loaded. Reconnect to Vesk before editing.'

type Settings = Record<string, string>

/** What a card of Vesk's own servers shows and does. Edits lie over what is stored, so no late read undoes one. */
export function useBundledServer(entry: BundledMcpDescriptor, kind: ServerKind, saved?: ListedExtensionConfig) {
  const intl = useIntl()
  const { addExtension, extensionsList } = useConfig()
  const { confirm, dialog } = useConfirm()
  const key: ReadKey = ['bundled-server', entry.name]
  const readStored = async () => plainSettingsOf(kind, (await inspectMcpServer(entry.name, '', true)).settings ?? {})
  const { data: stored, error: unread } = useRead<Settings>(saved ? key : null, readStored, { onFocus: true })
  const [edits, setEdits] = useState<Settings>({})
  const [status, setStatus] = useState('')
  const [error, setError] = useState('')
  const [result, setResult] = useState<{ tools: unknown[]; savedFile: string | null }>()
  const [isBusy, setBusy] = useState(false)
  const keepFocus = useKeptFocus(isBusy)
  const settings = { ...stored, ...edits }

  function edit(variable: string, value: string) {
    setEdits((known) => ({ ...known, [variable]: value }))
    setStatus('')
    setResult(undefined)
  }

  /** One action at a time. It answers what the status is to say. */
  async function run(action: () => Promise<string>) {
    if (isBusy) return
    keepFocus()
    setBusy(true)
    setError('')
    setStatus('')
    try {
      setStatus(await action())
    } catch (failure) {
      setError(errorText(failure))
    }
    setBusy(false)
  }

  const write = (enabled: boolean, done: string) =>
    run(async () => {
      const bundled = bundledServerConfig(entry, saved, settings)
      const ofOthers = extensionsList.filter(({ name }) => name !== entry.name).flatMap(savedSecretNames)
      const replaced = secretSettingsOf(kind).filter((name) => edits[name]?.trim() && ofOthers.includes(name))
      if (!(await mayReplaceSecrets(replaced, confirm, intl))) return ''
      await answerInTime(addExtension(entry.name, bundled, enabled))
      takeRead(key, () => plainSettingsOf(kind, bundled.envs))
      setEdits({})
      return done
    })

  async function inspect(sourceUrl?: string) {
    setResult(undefined)
    const { tools = [], savedFile } = await inspectInTime(entry.name, sourceUrl)
    setResult({ tools, savedFile })
    return tools.length
  }

  return {
    settings,
    isDirty: Object.keys(edits).length > 0,
    isBusy,
    status,
    error: error || (unread === undefined ? '' : NOT_LOADED),
    result,
    /** Asks before a key replaces that of another extension. */
    dialog,
    edit,
    save: () => write(saved?.enabled ?? true, 'Settings saved. New chats and agent runs use these settings.'),
    toggle: () => write(!saved?.enabled, saved?.enabled ? 'Disabled for new chats.' : 'Enabled for new chats.'),
    test: () => run(async () => `Connected · ${await inspect()} tools discovered`),
    collect: (sourceUrl: string) => run(() => inspect(sourceUrl.trim()).then(() => 'Source collected.')),
    chooseFolder: () =>
      run(async () => {
        const { variable } = kind.folder
        const { canceled, filePaths } = await window.desktopBridge.directoryChooser(settings[variable] || undefined)
        if (!canceled && filePaths[0]) edit(variable, filePaths[0])
        return ''
      }),
  }
}
