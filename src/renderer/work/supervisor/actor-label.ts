import type { IntlShape } from 'react-intl'
import { parseAuditActor } from '../../../shared/supervisor/audit.ts'
import { auditActorMessages as messages } from './messages.ts'

/** What a client is called that did not say who it is. */
const NAMELESS = 'acp'

export function auditActorLabel({ formatMessage }: IntlShape, actor: unknown): string {
  const { kind, raw, detail } = parseAuditActor(actor)
  if (kind === 'unknown') return formatMessage(messages.unknown, { name: raw })
  if (kind === 'cli' && detail !== null && detail !== NAMELESS)
    return formatMessage(messages.cliNamed, { client: detail })
  return formatMessage(messages[kind])
}
