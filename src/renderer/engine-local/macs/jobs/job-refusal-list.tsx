import { useIntl } from 'react-intl'
import type { JobRefusal } from '../../../../shared/protocol/link.ts'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { useMacNameLookup } from '../use-mac-name-lookup.ts'
import { macLoadMessages as messages } from './messages.ts'

export function JobRefusalList({ refusals, testId }: { refusals: JobRefusal[]; testId: string }) {
  const { formatMessage } = useIntl()
  const nameOf = useMacNameLookup()
  return (
    <ul data-testid={testId} className={cn('flex w-full flex-col gap-0.5 wrap-anywhere', typeScale.meta)}>
      {refusals.map(({ node_id, reason }) => (
        <li key={node_id}>{formatMessage(messages.refusalLine, { mac: nameOf(node_id), reason })}</li>
      ))}
    </ul>
  )
}
