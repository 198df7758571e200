import { useIntl } from 'react-intl'
import { modelChoiceOf, parseModelTarget } from '../../../shared/nodes/model-target.ts'
import { useComposerScope } from '../../chat/composer/scope.ts'
import { useChatScope } from '../../chat/controller/chat-scope.ts'
import { SWARM_PROVIDER } from '../../engine/providers/provider-names.ts'
import { applySessionModelMetadata } from '../../foundation/models/switch-session-model.ts'
import { refreshNodeStatus, showWrittenNodes } from '../../serving/nodes/node-status.ts'
import { setChatNodes } from '../../serving/nodes/nodes-client.ts'
import { orRefused } from '../../serving/nodes/not-written.ts'
import { modelsBottomBarMessages } from '../models-bar/messages.ts'

/** What a chat on the swarm provider runs on, without the role that a strategy was asked for. */
export function useCurrentModelKey(): string | null {
  const { model, provider } = useComposerScope().target
  if (provider !== SWARM_PROVIDER || !model) return null
  const target = parseModelTarget(model)
  return target?.kind === 'strategy' ? modelChoiceOf({ kind: 'strategy', id: target.id }) : model
}

/** Gives the chat its own nodes, or with an empty list takes them away. Fails with what the engine has against it. */
export function useSetChatNodes() {
  const { formatMessage } = useIntl()
  const { sessionId } = useChatScope()
  const { changeTarget } = useComposerScope()
  return async (nodes: string[], answerOnNext: boolean) => {
    try {
      const { write, model } = await setChatNodes(sessionId, nodes, answerOnNext)
      // The chat is about to name a set that the last read lacks, which would pass for a removed one.
      showWrittenNodes(write)
      if (nodes.length > 0) orRefused(write, formatMessage(modelsBottomBarMessages.chatNodesRefused))
      if (model) {
        applySessionModelMetadata(sessionId, SWARM_PROVIDER, model)
        changeTarget({ model, provider: SWARM_PROVIDER })
      }
    } finally {
      refreshNodeStatus()
    }
  }
}
