import type { IntlShape } from 'react-intl'
import { ASSISTANT_DISPLAY_NAME } from '../../../shared/product.ts'
import { SWARM_BUILD_MODEL, SWARM_MODEL } from '../../engine/providers/provider-names.ts'
import { switchModelModalMessages as messages } from './messages.ts'

/** What the two models of the person's own pool are called; nothing for any other. */
export function poolModelLabel(model: string | undefined, { formatMessage }: Pick<IntlShape, 'formatMessage'>) {
  if (model === SWARM_MODEL) return ASSISTANT_DISPLAY_NAME
  return model === SWARM_BUILD_MODEL
    ? formatMessage(messages.swarmBuildLabel, { name: ASSISTANT_DISPLAY_NAME })
    : undefined
}
