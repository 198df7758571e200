import type { IntlShape } from 'react-intl'
import { joinWithCommas } from '../../../i18n/join-with-commas.ts'
import type { RoleChainSummary } from '../../../shared/nodes/roles.ts'
import type { RoleChain } from '../../../shared/protocol/nodes.ts'
import { formatElapsed } from '../../../shared/time/durations.ts'
import { roleDisplayNames } from '../../serving/nodes/messages.ts'
import { sentenceMessages as messages } from './messages.ts'

export type NodeNames = ReadonlyMap<string, string>

export interface NodeLoadFacts {
  /** Whether the node has its own model and placement, which a Mac has to load. */
  loads: boolean
  loadMs: number | null
}

type FactsOf = (nodeId: string) => NodeLoadFacts

const sentences = {
  failover: { one: messages.sentenceFailoverOne, many: messages.sentenceFailoverMany },
  overflow: { one: messages.sentenceOverflowOne, many: messages.sentenceOverflowMany },
  share: { one: messages.sentenceShareOne, many: null },
}

function roleChainSentence(intl: IntlShape, summary: RoleChainSummary): string {
  const { formatMessage } = intl
  const role = formatMessage(roleDisplayNames[summary.role])
  const [first = '', ...later] = summary.entries.map(({ name }) => name)
  const { one, many } = sentences[summary.when] ?? sentences.failover
  if (later.length === 0) return formatMessage(one, { role, first })
  if (many) {
    const rest = later.reduce((earlier, next) => formatMessage(messages.sentenceThen, { earlier, next }))
    return formatMessage(many, { role, first, rest })
  }
  const parts = summary.entries.map(({ name, weight }) =>
    formatMessage(messages.sentenceSharePart, { node: name, weight }),
  )
  return formatMessage(messages.sentenceShareMany, { role, parts: joinWithCommas(intl, parts) })
}

function nodeLoadClause(
  { formatMessage }: IntlShape,
  { role, entries, ifNotLoaded }: RoleChainSummary,
  factsOf: FactsOf,
) {
  const loading = entries.find(({ node }) => factsOf(node).loads)
  if (!loading) return null
  const node = loading.name
  if (ifNotLoaded === 'useNext') {
    const next = entries[entries.indexOf(loading) + 1]
    return next
      ? formatMessage(messages.sentenceUseNextMany, { node, next: next.name })
      : formatMessage(messages.sentenceUseNextLast, { node })
  }
  const who = role === 'chat' ? 'chat' : 'task'
  const { loadMs } = factsOf(loading.node)
  return loadMs === null
    ? formatMessage(messages.sentenceLoadUnmeasured, { node, who })
    : formatMessage(messages.sentenceLoadMeasured, { node, who, duration: formatElapsed(loadMs / 1000) })
}

/** Describes in plain language which nodes a role uses, and when. Empty for a role without nodes. */
export function describeRoleChain(intl: IntlShape, summary: RoleChainSummary, factsOf: FactsOf): string {
  if (summary.entries.length === 0) return ''
  const main = roleChainSentence(intl, summary)
  const clause = nodeLoadClause(intl, summary, factsOf)
  return clause ? intl.formatMessage(messages.sentenceJoin, { main, clause }) : main
}

export function roleChainTag({ formatMessage }: IntlShape, { chain: entries, when }: RoleChain, names: NodeNames) {
  const chain = entries.map(({ node }) => names.get(node) ?? node).join(' → ')
  if (entries.length < 2) return chain
  if (when === 'overflow') return formatMessage(messages.tagOverflow, { chain })
  if (when !== 'share') return chain
  return formatMessage(messages.tagShare, { chain, ratio: entries.map(({ weight }) => weight).join(':') })
}
