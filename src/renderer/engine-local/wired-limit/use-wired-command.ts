import { useState } from 'react'
import { useIntl } from 'react-intl'
import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { errorText } from '../../../shared/error-text.ts'
import { useIsShown } from '../../foundation/kit/use-is-shown.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { wiredCommandMessages as messages } from './messages.ts'

export interface WiredOutcome {
  ok: boolean
  text: string
  /** What makes the same change by hand, after a failure. */
  terminalCommand?: string
}

/** One change of a Mac's wired limit at a time. It lasts until somebody at that Mac has answered the prompt. */
export function useWiredCommand() {
  const { formatMessage } = useIntl()
  const [state, setState] = useState<{ isRunning: boolean; outcome?: WiredOutcome }>({ isRunning: false })
  const isShown = useIsShown()

  /** `change` answers the sentence of its success, or throws the reason of its failure. */
  async function run(change: () => Promise<string>, terminalCommand?: string) {
    setState({ isRunning: true })
    const outcome = await change().then(
      (text) => ({ ok: true, text }),
      (failure) => ({ ok: false, text: redactRelayTokens(errorText(failure)), terminalCommand }),
    )
    setState({ isRunning: false, outcome })
    if (!outcome.ok && !isShown.current) toastError(formatMessage(messages.notChanged), outcome.text)
  }

  return { ...state, run }
}
