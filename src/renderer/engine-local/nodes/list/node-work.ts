import { useIntl } from 'react-intl'
import { createBegun } from '../../../foundation/begun/begun.ts'
import { useBegun } from '../../../foundation/begun/use-begun.ts'
import type { NodeCardState } from '../../../serving/nodes/card/node-card-state.ts'
import { actionFailureText } from '../action-failure-text.ts'
import type { NodeNotice } from '../card/card-rules.ts'

/** By node. What one is about is the states that its outcome tells of, where it would be wrong in others. */
export const nodeWork = createBegun<string | undefined, NodeCardState['state'][] | undefined>()

/** For a node that had no card when the action was begun. */
export const tellOnCard = (nodeId: string, text: string) =>
  void nodeWork.begin(nodeId, { work: async () => text, failed: text })

/** What a node's card shows of the last action on it. */
export function useNodeWork(nodeId: string) {
  const intl = useIntl()
  const { about: tellsOf, isRunning, answer, error, forget } = useBegun(nodeWork, nodeId)
  let notice: NodeNotice | undefined
  if (answer) notice = { tone: 'ok', text: answer }
  if (error !== undefined) notice = { tone: 'err', text: actionFailureText(intl, error) }
  return { busy: isRunning, notice, tellsOf, forget }
}
