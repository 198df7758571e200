import { useIntl } from 'react-intl'
import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { errorText } from '../../../shared/error-text.ts'
import { readAgain } from '../../engine/reads/reads.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { wiredCommandMessages as messages } from './messages.ts'

interface Asked {
  /** The limit that was asked for. */
  mb?: number
  /** What makes the same change by hand. */
  terminalCommand?: string
}

/** By Mac */
const wiredCommands = createBegun<string, Asked>()

export interface WiredOutcome {
  ok: boolean
  text: string
  /** What makes the same change by hand, after a failure. */
  terminalCommand?: string
}

/**
 * One change of a Mac's wired limit at a time, wherever it is asked for: it lasts until somebody at that Mac has answered
 * the prompt. Without a node id, of this Mac.
 */
export function useWiredCommand(nodeId: string | undefined) {
  const { formatMessage } = useIntl()
  const { about, isRunning, answer, error, begin } = useBegun(wiredCommands, nodeId ?? 'this Mac')

  /** `change` answers the sentence of its success, or throws the reason of its failure. */
  const run = (change: () => Promise<string>, asked: Asked) =>
    begin({
      about: asked,
      work: () => change().finally(() => void readAgain('memory-machine', nodeId ?? null)),
      failed: formatMessage(messages.notChanged),
    })

  let outcome: WiredOutcome | undefined
  if (answer !== undefined) outcome = { ok: true, text: answer }
  if (error !== undefined)
    outcome = { ok: false, text: redactRelayTokens(errorText(error)), terminalCommand: about?.terminalCommand }
  return { isRunning, askedMb: about?.mb, outcome, run }
}
