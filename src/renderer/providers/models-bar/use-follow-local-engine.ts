import { useEffect, useEffectEvent, useRef } from 'react'
import { useComposerScope } from '../../chat/composer/scope.ts'
import { useChat, useChatScope } from '../../chat/controller/chat-scope.ts'
import { useComposerServing } from '../../chat/serving/composer-serving.tsx'
import { LOCAL_ENGINE_DISPLAY_NAME, LOCAL_ENGINE_PROVIDER } from '../../engine/providers/provider-names.ts'
import { useFeatures } from '../../foundation/models/features.tsx'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'

/**
 * A chat on the local engine takes the model that the engine serves, once for each model. One that is hidden waits until it
 * is shown or at work, or every mount would bring a notice for each open chat.
 */
export function useFollowLocalEngine() {
  const { sessionId, isActiveSession } = useChatScope()
  // Until then the target is that of new chats, which need not be this one's.
  const isLoaded = useChat((chat) => chat.session !== undefined)
  const { target, changeTarget, isBusy } = useComposerScope()
  const { single } = useComposerServing()
  const { mlxEngine } = useFeatures()
  const { changeModel } = useModelAndProvider()
  const tried = useRef(new Set<string>())

  const follow = useEffectEvent(async (model: string) => {
    if (tried.current.has(model)) return
    tried.current.add(model)
    const provider = LOCAL_ENGINE_PROVIDER
    if (await changeModel(sessionId, { name: model, provider, subtext: LOCAL_ENGINE_DISPLAY_NAME }))
      changeTarget({ model, provider })
  })

  const follows = mlxEngine && isLoaded && (isActiveSession || isBusy) && target.provider === LOCAL_ENGINE_PROVIDER
  const servedModel = follows && single?.state === 'running' && single.servedModelId
  useEffect(() => {
    if (servedModel && servedModel !== target.model) void follow(servedModel)
  }, [servedModel, target.model])
}
