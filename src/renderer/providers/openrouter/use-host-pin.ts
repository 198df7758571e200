import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { askEngine } from '../../engine/extension-client/ask-engine.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { ANY_HOST } from './host-rules.ts'

const readPin = () => answerInTime(askEngine('_marlo/unstable/openrouter/pin/read', {}))

/** The host to which every OpenRouter request is pinned. Another window may change it, so focus reads it again. */
export function useHostPin(model: string) {
  const { data, error, take } = useRead(model ? ['openrouter-pin'] : null, readPin, { onFocus: true })
  const [isSaving, setSaving] = useState(false)
  const [saveError, setSaveError] = useState<string>()

  const pinTo = async (tag: string) => {
    setSaving(true)
    setSaveError(undefined)
    try {
      const answer = await answerInTime(
        askEngine('_marlo/unstable/openrouter/pin/set', tag === ANY_HOST ? {} : { tag }),
      )
      take(() => answer)
    } catch (failure) {
      setSaveError(`The host could not be saved: ${errorText(failure)}`)
    }
    setSaving(false)
  }

  const readError = error === undefined ? undefined : `The saved host could not be read: ${errorText(error)}`
  return { pin: data?.pin, pinError: saveError ?? readError, isSaving, pinTo }
}
