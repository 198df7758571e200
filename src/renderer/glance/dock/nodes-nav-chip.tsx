import { useIntl } from 'react-intl'
import type { GlanceEngine } from '../../../shared/glance/glance-engine.ts'
import { fontWeight, phaseFill, radii } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { engineGlancePushStore } from '../../serving/glance/glance-push-store.ts'
import { useStore } from '../../stores/use-store.ts'
import { navChipMessages as messages } from './messages.ts'

function glanceNodesChipState(engine: GlanceEngine | null | undefined): 'loading' | 'failed' | null {
  if (!engine?.present) return null
  if (engine.stage === 'loading' || engine.stage === 'swapping') return 'loading'
  return engine.stage === 'failed' ? 'failed' : null
}

export default function NodesNavChip() {
  const { formatMessage } = useIntl()
  const state = useStore(engineGlancePushStore, (push) => glanceNodesChipState(push?.engine))
  if (!state) return null
  const title = formatMessage(state === 'loading' ? messages.navLoadingTitle : messages.navFailedTitle)
  return (
    <span
      data-testid="nav-nodes-chip"
      data-state={state}
      title={title}
      className={cn('relative shrink-0 px-2 py-0.5 text-qv-meta', fontWeight.semibold, radii.pill, phaseFill[state])}
    >
      {formatMessage(state === 'loading' ? messages.navLoading : messages.navFailed)}
      <span className="sr-only"> — {title}</span>
    </span>
  )
}
