import { useCallback, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { LocalModelSettings } from '../../../shared/protocol/local-inference.ts'
import { useIsShown } from '../../foundation/kit/use-is-shown.ts'
import {
  listBuiltinChatTemplates,
  readLocalModelSettings,
  updateLocalModelSettings,
} from '../../foundation/models/local-models.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { DEFAULT_TEMPLATE_NAME } from './local-model-defaults.ts'
import { modelSettingsMessages as messages } from './messages.ts'

type Read =
  | { phase: 'loading' }
  | { phase: 'failed'; error: string }
  | { phase: 'ready'; settings: LocalModelSettings; templateNames: string[] }

type Save = { phase: 'saved' | 'saving' } | { phase: 'failed'; error: string }

/** The settings of one model, written as they are changed. Its component is keyed by that model. */
export function useLocalModelSettings(modelId: string) {
  const { formatMessage } = useIntl()
  const [read, setRead] = useState<Read>({ phase: 'loading' })
  const [save, setSave] = useState<Save>({ phase: 'saved' })
  const newest = useRef<LocalModelSettings>(null)
  const isShown = useIsShown()
  // Reads take their turn too: a panel that is opened again must find what the last one is still writing.
  const queue = `local-model-settings:${modelId}`

  const load = useCallback(async () => {
    setRead({ phase: 'loading' })
    try {
      const [settings, names] = await Promise.all([
        inTurn(queue, () => readLocalModelSettings(modelId)),
        listBuiltinChatTemplates().catch(() => []),
      ])
      newest.current = settings
      setRead({ phase: 'ready', settings, templateNames: names.length > 0 ? names : [DEFAULT_TEMPLATE_NAME] })
    } catch (error) {
      setRead({ phase: 'failed', error: errorText(error) })
    }
  }, [modelId, queue])

  useEffect(() => void load(), [load])

  /** Each write carries the whole record, so one that a newer edit has overtaken is left out. */
  async function edit(change: Partial<LocalModelSettings>) {
    if (!newest.current) return
    const settings = { ...newest.current, ...change }
    newest.current = settings
    const isNewest = () => newest.current === settings
    setRead((now) => (now.phase === 'ready' ? { ...now, settings } : now))
    setSave({ phase: 'saving' })
    try {
      await inTurn(queue, async () => isNewest() && updateLocalModelSettings(modelId, settings))
      if (isNewest()) setSave({ phase: 'saved' })
    } catch (failure) {
      console.error('Failed to save settings:', failure)
      if (!isNewest()) return
      const error = errorText(failure)
      if (isShown.current) setSave({ phase: 'failed', error })
      else toastError(formatMessage(messages.saveFailed), error)
    }
  }

  return { read, save, load, edit }
}
