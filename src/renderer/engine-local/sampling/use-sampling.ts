import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { useMacEngineState } from '../../serving/macs/use-macs.ts'
import { useRemoteServing } from '../../serving/remote/remote-serving-store.ts'
import type { TunedMac } from '../engine/tuned-mac.ts'
import { type Edits, editsSince, hasUnsavedEdits } from '../unsaved-edits.ts'
import { samplingMessages as messages } from './messages.ts'
import { followedSelection, type ModelSelection } from './model-selection.ts'
import { type DraftField, type ProfileDrafts, profileDrafts, withModelProfile } from './profile-drafts.ts'

export type Sampling = ReturnType<typeof useSampling>

/** Which model is being tuned, and what is unsaved of every model on every Mac. The view holds it, across its tabs. */
export function useSampling(tuned: TunedMac) {
  const { formatMessage } = useIntl()
  const { mac, settings, settingsError, live, saveSettings } = tuned
  const engine = useMacEngineState(mac)
  const route = useRemoteServing()
  const [lastSelection, setSelection] = useState<ModelSelection | null>(null)
  const [unsaved, setUnsaved] = useState<Record<string, Edits<ProfileDrafts>>>({})
  const [saving, setSaving] = useState(false)
  const [failure, setFailure] = useState<{ draftKey: string; text: string } | null>(null)

  const selection = followedSelection(lastSelection, mac.key, engine, tuned)
  if (selection !== lastSelection) setSelection(selection)
  const select = (macKey: string, modelId: string) => setSelection({ macKey, modelId, isAutomatic: false })

  const modelId = selection?.modelId ?? null
  const draftKey = `${mac.key}\n${modelId}`
  const edits = unsaved[draftKey] ?? {}
  const savedDrafts = settings && modelId ? profileDrafts(settings.modelProfiles[modelId]) : null
  const drafts = savedDrafts && { ...savedDrafts, ...edits }
  const changeEdits = (change: (edits: Edits<ProfileDrafts>) => Edits<ProfileDrafts>) =>
    setUnsaved((all) => ({ ...all, [draftKey]: change(all[draftKey] ?? {}) }))

  function setDraft(field: DraftField, text: string) {
    if (!modelId) return
    select(mac.key, modelId)
    changeEdits((earlier) => ({ ...earlier, [field]: text }))
  }

  async function save() {
    if (!settings || !modelId || !drafts) return
    setSaving(true)
    setFailure(null)
    try {
      await saveSettings(settings, withModelProfile(settings, modelId, drafts))
      changeEdits((now) => editsSince(edits, now))
    } catch (error) {
      setFailure({ draftKey, text: errorText(error, formatMessage(messages.settingsNotSaved)) })
    }
    setSaving(false)
  }

  const isLiveHere = live?.engine === 'remote' ? route?.peer === mac.key : mac.isSelf
  return {
    engine,
    modelId,
    select,
    clearSelection: () => setSelection(null),
    drafts,
    setDraft,
    isUnsaved: savedDrafts !== null && hasUnsavedEdits(savedDrafts, edits),
    save,
    saving,
    saveError: failure?.draftKey === draftKey ? failure.text : settingsError,
    /** What the running engine samples this model with, where no value is sent. */
    engineValues: isLiveHere && modelId && live?.modelId === modelId ? live.samplingDefaults : null,
  }
}
