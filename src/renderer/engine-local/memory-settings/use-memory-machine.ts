import { useCallback, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { keptIfSame } from '../../../shared/kept-if-same.ts'
import { type MachineFacts, readMemoryMachine } from '../../serving/local-engine/memory-client.ts'
import { createAnswerOrder } from '../../stores/answer-order.ts'
import { startVisibilityInterval } from '../../stores/visibility-interval.ts'
import { memoryMessages as messages } from './messages.ts'

const OWN_INTERVAL_MS = 5000
const LINKED_INTERVAL_MS = 15_000

/** Follows the memory of one Mac; its component is keyed by that Mac. A failed read keeps the last facts. */
export function useMemoryMachine(nodeId: string | undefined) {
  const fallback = useIntl().formatMessage(messages.readFailed)
  const [machine, setMachine] = useState<MachineFacts | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [order] = useState(createAnswerOrder)

  const read = useCallback(async () => {
    const isNews = order.ask()
    try {
      const facts = await readMemoryMachine(nodeId)
      if (!isNews()) return
      // An empty answer reads as a Mac without memory, whose engine can do nothing.
      if (!facts.physicalBytes) return setError('The engine did not report how much memory there is.')
      setMachine((known) => keptIfSame(known, facts))
      setError(null)
    } catch (failure) {
      if (isNews()) setError(errorText(failure, fallback))
    }
  }, [order, nodeId, fallback])

  useEffect(() => startVisibilityInterval(nodeId ? LINKED_INTERVAL_MS : OWN_INTERVAL_MS, read), [nodeId, read])
  return { machine, error, read }
}
