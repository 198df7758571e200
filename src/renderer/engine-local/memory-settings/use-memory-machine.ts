import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { readMemoryMachine } from '../../serving/local-engine/memory-client.ts'
import { memoryMessages as messages } from './messages.ts'

const OWN_INTERVAL_MS = 5000
const LINKED_INTERVAL_MS = 15_000

async function readMachine(nodeId: string | undefined) {
  const facts = await readMemoryMachine(nodeId)
  // An empty answer reads as a Mac without memory, whose engine can do nothing.
  if (!facts.physicalBytes) throw new Error('The engine did not report how much memory there is.')
  return facts
}

/** Follows the memory of one Mac. A failed read keeps the last facts. */
export function useMemoryMachine(nodeId: string | undefined) {
  const { formatMessage } = useIntl()
  const { data, error } = useRead(['memory-machine', nodeId ?? null], () => readMachine(nodeId), {
    every: nodeId ? LINKED_INTERVAL_MS : OWN_INTERVAL_MS,
    what: 'how much memory there is',
  })
  return {
    machine: data ?? null,
    error: error === undefined ? null : errorText(error, formatMessage(messages.readFailed)),
  }
}
