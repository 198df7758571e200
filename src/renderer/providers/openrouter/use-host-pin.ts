import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import type { OpenRouterPin } from '../../../shared/protocol/providers.ts'
import { askEngine } from '../../engine/extension-client/ask-engine.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { createAnswerOrder } from '../../stores/answer-order.ts'
import { ANY_HOST } from './host-rules.ts'

/** The host to which every OpenRouter request is pinned. Another window may change it, so focus reads it again. */
export function useHostPin(model: string) {
  const [order] = useState(createAnswerOrder)
  const [{ pin, pinError }, setState] = useState<{ pin?: OpenRouterPin; pinError?: string }>({})
  const [isSaving, setSaving] = useState(false)

  useEffect(() => {
    if (!model) return
    const read = () => {
      const isNews = order.ask()
      answerInTime(askEngine('_marlo/unstable/openrouter/pin/read', {})).then(
        (answer) => isNews() && setState(answer),
        (error) =>
          isNews() &&
          setState((before) => ({ ...before, pinError: `The saved host could not be read: ${errorText(error)}` })),
      )
    }
    read()
    window.addEventListener('focus', read)
    return () => window.removeEventListener('focus', read)
  }, [model, order])

  const pinTo = async (tag: string) => {
    setSaving(true)
    setState({ pin })
    try {
      const answer = await answerInTime(
        askEngine('_marlo/unstable/openrouter/pin/set', tag === ANY_HOST ? {} : { tag }),
      )
      order.overtake()
      setState(answer)
    } catch (error) {
      setState({ pin, pinError: `The host could not be saved: ${errorText(error)}` })
    }
    setSaving(false)
  }

  return { pin, pinError, isSaving, pinTo }
}
