import { useIntl } from 'react-intl'
import type { NodesConfig } from '../../../../shared/protocol/nodes.ts'
import { type Confirmation, ConfirmWithRefusals } from './confirm-with-refusals.tsx'
import { nodeRemovalMessages as messages } from './messages.ts'
import { type NodeRemovalState, removalConsents } from './node-removal.ts'

export function NodeRemovalConfirm({
  state,
  config,
  onChange,
  onConfirm,
  onClose,
}: {
  state: NodeRemovalState
  config: NodesConfig | null
  onChange: (state: NodeRemovalState) => void
  onConfirm: () => void
  onClose: () => void
}) {
  const { formatMessage: say, formatList } = useIntl()
  const { strategies, chatNodeSets, newChats, liveChats, unanswered } = removalConsents(state, config)
  const { name, poolDevice } = state.node.def

  const boxes: Confirmation[] = []
  if (strategies)
    boxes.push({
      key: 'strategies',
      label:
        strategies.length > 0
          ? say(messages.removeAlsoFromStrategies, { strategies: formatList(strategies) })
          : say(messages.removeAlsoFromUsingStrategies),
      description: say(messages.removeAlsoFromStrategiesWhy, { count: Math.max(1, strategies.length) }),
      checked: state.alsoFromStrategies,
      onChange: (alsoFromStrategies) => onChange({ ...state, alsoFromStrategies }),
      testId: 'node-remove-from-strategies',
    })
  if (chatNodeSets !== null)
    boxes.push({
      key: 'chatNodeSets',
      label: say(messages.removeAlsoFromChatNodeSets, { count: chatNodeSets }),
      description: say(messages.removeAlsoFromChatNodeSetsWhy, { count: chatNodeSets }),
      checked: state.alsoFromChatNodeSets,
      onChange: (alsoFromChatNodeSets) => onChange({ ...state, alsoFromChatNodeSets }),
      testId: 'node-remove-from-chat-node-sets',
    })
  if (newChats)
    boxes.push({
      key: 'newChats',
      label: say(messages.removeNewChatsAuto),
      description: say(messages.removeNewChatsAutoWhy),
      checked: state.andNewChatsAuto,
      onChange: (andNewChatsAuto) => onChange({ ...state, andNewChatsAuto }),
      testId: 'node-remove-and-auto',
    })
  if (liveChats !== null)
    boxes.push({
      key: 'liveChats',
      label: say(messages.removeLiveChats, { count: liveChats }),
      description: say(messages.removeLiveChatsWhy, { count: liveChats }),
      checked: state.acknowledged === liveChats,
      onChange: (isTicked) => onChange({ ...state, acknowledged: isTicked ? liveChats : null }),
      testId: 'node-remove-acknowledge',
    })

  return (
    <ConfirmWithRefusals
      title={say(messages.removeTitle, { node: name })}
      body={say(poolDevice ? messages.removePoolBody : messages.removeBody)}
      confirmations={boxes}
      refusals={unanswered}
      busy={state.busy}
      onConfirm={onConfirm}
      onClose={onClose}
      testIdPrefix="node-remove"
    />
  )
}
