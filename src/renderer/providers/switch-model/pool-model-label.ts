import type { IntlShape } from 'react-intl'
import { ASSISTANT_DISPLAY_NAME } from '../../../shared/product.ts'
import { SWARM_BUILD_MODEL, SWARM_MODEL } from '../../engine-client/providers/provider-names.ts'
import { switchModelModalMessages as messages } from './messages.ts'

/**
 * Returns the display name of one of the two models that stand for the user's own pool, or undefined for any other
 * model.
 */
export function poolModelLabel(model: string | undefined, { formatMessage }: Pick<IntlShape, 'formatMessage'>) {
  if (model === SWARM_MODEL) return ASSISTANT_DISPLAY_NAME
  return model === SWARM_BUILD_MODEL
    ? formatMessage(messages.swarmBuildLabel, { name: ASSISTANT_DISPLAY_NAME })
    : undefined
}
