import Cloud from 'lucide-react/icons/cloud'
import Cpu from 'lucide-react/icons/cpu'
import Laptop from 'lucide-react/icons/laptop'
import Network from 'lucide-react/icons/network'
import Plug from 'lucide-react/icons/plug'
import type { ComponentProps, ReactNode } from 'react'
import { type IntlShape, useIntl } from 'react-intl'
import type { NodeDef, NodeRole } from '../../../../shared/protocol/nodes.ts'
import {
  badgeFill,
  badgeOutline,
  fontWeight,
  radii,
  roleFill,
  tabularNums,
} from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { roleDisplayNames } from '../messages.ts'
import type { NodeLocation } from '../node-location.ts'
import { nodeKindMessages, nodeWhereMessages, nodeStateMessages as words } from './messages.ts'

function NodeBadge({ icon: Icon, className, children, ...rest }: ComponentProps<'span'> & { icon?: typeof Cpu }) {
  return (
    <span
      {...rest}
      className={cn(
        'inline-flex h-5 max-w-full shrink-0 items-center gap-1 px-2 text-qv-meta',
        fontWeight.semibold,
        tabularNums,
        radii.control,
        className,
      )}
    >
      {Icon && <Icon aria-hidden className="size-3 shrink-0" />}
      <span className="truncate">{children}</span>
    </span>
  )
}

export const nodeKindIcons = { mlx: Cpu, cloud: Cloud, endpoint: Plug }

export function NodeKindBadge({ kind }: { kind: NodeDef['kind'] }) {
  const { formatMessage } = useIntl()
  return (
    <NodeBadge data-testid="node-kind" data-kind={kind} icon={nodeKindIcons[kind]} className={badgeFill.ink}>
      {kind in nodeKindMessages ? formatMessage(nodeKindMessages[kind]) : kind}
    </NodeBadge>
  )
}

function nodeLocationText({ formatMessage }: IntlShape, where: NodeLocation): string {
  if (where.kind === 'thisMac') return formatMessage(nodeWhereMessages.thisMac)
  return where.kind === 'split' ? formatMessage(nodeWhereMessages.split, { count: where.count }) : where.name
}

const locationIcons = { thisMac: Laptop, mac: Laptop, split: Network, provider: Cloud }

export function NodeLocationBadge({ where }: { where: NodeLocation }) {
  const text = nodeLocationText(useIntl(), where)
  return (
    <NodeBadge data-testid="node-where" title={text} icon={locationIcons[where.kind]} className={badgeOutline.ink}>
      {text}
    </NodeBadge>
  )
}

const states = {
  serving: [words.serving, badgeFill.green],
  loading: [words.loading, badgeFill.amber],
  waiting: [words.waiting, badgeFill.amber],
  ready: [words.notLoaded, badgeFill.slate],
  displaced: [words.notLoaded, badgeFill.slate],
  needsStep: [words.needsStep, badgeFill.orange],
  cantRun: [words.cantRun, badgeFill.red],
  heldByBuild: [words.heldByBuild, badgeFill.red],
  follows: [words.follows, badgeOutline.ink],
  unknown: [words.unknown, badgeOutline.slate],
  cloudReady: [words.ready, badgeFill.green],
  keyMissing: [words.keyMissing, badgeFill.red],
  failing: [words.lastCallFailed, badgeFill.red],
} as const

export type NodeState = keyof typeof states

const nodeStateLabel = ({ formatMessage }: IntlShape, state: NodeState) => formatMessage(states[state][0])

export const NodeStateBadge = ({ state }: { state: NodeState }) => (
  <NodeBadge data-testid="node-state" data-state={state} className={states[state][1]}>
    {nodeStateLabel(useIntl(), state)}
  </NodeBadge>
)

export const NodeOtherWayBadge = () => (
  <NodeBadge data-testid="node-other-way" className={badgeOutline.slate}>
    {useIntl().formatMessage(words.otherWay)}
  </NodeBadge>
)

export function NodeRoleBadge({ role, children }: { role: NodeRole; children?: ReactNode }) {
  const { formatMessage } = useIntl()
  return (
    <NodeBadge data-testid="node-role" data-role={role} className={roleFill[role]}>
      {children ?? formatMessage(roleDisplayNames[role])}
    </NodeBadge>
  )
}
