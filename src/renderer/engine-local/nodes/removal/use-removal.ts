import { useIntl } from 'react-intl'
import type { NodesWriteResult } from '../../../../shared/protocol/nodes.ts'
import { createBegun } from '../../../foundation/begun/begun.ts'
import { useBegun } from '../../../foundation/begun/use-begun.ts'
import { refreshNodeStatus, showWrittenNodes } from '../../../serving/nodes/node-status.ts'
import { orRefused, refusalsOf } from '../../../serving/nodes/not-written.ts'
import { nodesMessages } from '../messages.ts'
import { refusalMessages as messages } from './messages.ts'

const removals = createBegun()

/** Removes a node or strategy. For the dialog that asks for confirmation first. */
export function useRemoval(kind: 'node' | 'strategy', { id, name }: { id: string; name: string }) {
  const { formatMessage } = useIntl()
  const { isRunning, error, begin } = useBegun(removals, `${kind} ${id}`)
  const fallback = formatMessage(nodesMessages.actionFailed)

  /** Resolves to whether the node or strategy was removed. */
  async function remove(ask: () => Promise<NodesWriteResult>) {
    const end = await begin({
      work: async () => {
        const result = await ask()
        showWrittenNodes(result)
        orRefused(result, fallback)
      },
      failed: `${formatMessage(messages.refused)}: ${name}`,
    })
    refreshNodeStatus()
    return end?.ok === true
  }

  return { busy: isRunning, refusals: refusalsOf(error, fallback), remove }
}
