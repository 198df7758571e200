import { useIntl } from 'react-intl'
import type { NodeRole } from '../../../shared/protocol/nodes.ts'
import { NodeRoleBadge } from '../../serving/nodes/badges/node-badges.tsx'
import { roleDisplayNames } from '../../serving/nodes/messages.ts'
import { sentenceMessages as messages } from './messages.ts'

/** Shown for a role without nodes of its own. Names the role whose nodes it uses. */
export function SameAsChip({ role, source }: { role: NodeRole; source: NodeRole }) {
  const { formatMessage } = useIntl()
  return (
    <span
      data-testid="strategy-same-as"
      data-role={role}
      className="inline-flex items-center gap-1.5 text-qv-meta whitespace-nowrap text-qv-ink-2"
    >
      <NodeRoleBadge role={role} />
      {formatMessage(messages.sameAs, { role: formatMessage(roleDisplayNames[source]) })}
    </span>
  )
}
