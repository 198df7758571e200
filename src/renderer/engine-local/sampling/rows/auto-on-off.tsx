import { useIntl } from 'react-intl'
import type { MessageDescriptor } from '../../../../i18n/define-messages.ts'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { wordOf } from '../profile-drafts.ts'

/** A switch that can also be left to the engine, which a blank draft stands for. */
export function AutoOnOff({
  label,
  messages,
  testIdPrefix,
  draft,
  onChange,
  words: [on, off] = ['on', 'off'],
  isUnavailable = false,
}: {
  label: string
  messages: Record<'auto' | 'on' | 'off', MessageDescriptor>
  testIdPrefix: string
  draft: string
  onChange: (draft: string) => void
  /** The drafts of On and Off. */
  words?: [string, string]
  /** Only the way back to Auto is open. */
  isUnavailable?: boolean
}) {
  const { formatMessage } = useIntl()
  const current = wordOf(draft, on, off) ?? ''
  const option = (name: keyof typeof messages, value: string) => ({
    value,
    label: formatMessage(messages[name]),
    testId: `${testIdPrefix}-${name}`,
    disabled: isUnavailable && value !== '' && value !== current,
  })
  return (
    <Segmented
      aria-label={label}
      options={[option('auto', ''), option('on', on), option('off', off)]}
      value={current}
      onChange={onChange}
    />
  )
}
