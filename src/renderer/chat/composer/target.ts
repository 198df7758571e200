import { useMemo, useState } from 'react'
import { SWARM_BUILD_MODEL, SWARM_PROVIDER } from '../../engine/providers/provider-names.ts'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'
import type { ComposerCardProps } from './composer-card-props.ts'

/** Who answers a chat. */
export interface ModelTarget {
  model?: string
  provider?: string
}

/** Whether the chat hands its work to the person's machines as a build. */
export const isBuild = ({ model = '', provider }: ModelTarget) =>
  provider === SWARM_PROVIDER && (model === SWARM_BUILD_MODEL || model.startsWith(`${SWARM_BUILD_MODEL}:strategy:`))

/** Whether the person's own machines decide who answers. Such a name is no name for people. */
export const isRoute = (model = '') => /^(node|strategy):/.test(model)

/** The chat's model, or the one that was chosen in its place and that the engine has not stored yet. */
export function useTarget({
  sessionModel,
  sessionProvider,
}: Pick<ComposerCardProps, 'sessionModel' | 'sessionProvider'>) {
  const { currentModel, currentProvider } = useModelAndProvider()
  const model = sessionModel || currentModel || undefined
  const provider = sessionProvider || currentProvider || undefined
  const [chosen, changeTarget] = useState<ModelTarget>()
  if (chosen && chosen.model === model && chosen.provider === provider) changeTarget(undefined)
  const target = useMemo(() => chosen ?? { model, provider }, [chosen, model, provider])
  return { target, changeTarget }
}
