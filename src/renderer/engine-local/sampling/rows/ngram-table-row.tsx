import { useIntl } from 'react-intl'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { SettingRow } from '../../../foundation/kit/setting-row.tsx'
import { AutoOnOff } from './auto-on-off.tsx'
import { ngramTableMessages as messages } from './messages.ts'
import type { ProfileRowProps } from './profile-row.ts'

export function NgramTableRow({ model, drafts, setDraft }: ProfileRowProps) {
  const { formatMessage } = useIntl()
  if (!model?.hasNgramTable) return null
  return (
    <SettingRow
      label={formatMessage(messages.label)}
      note={
        <>
          <p>{formatMessage(messages.note)}</p>
          <p>{formatMessage(messages.measured)}</p>
        </>
      }
    >
      <AutoOnOff
        label={formatMessage(messages.label)}
        messages={messages}
        testIdPrefix="mlx-ngram"
        words={['true', 'false']}
        draft={drafts.pleOffload}
        onChange={(draft) => setDraft('pleOffload', draft)}
      />
      {!drafts.pleOffload && (
        <Chip tone="accent">{formatMessage(model.ngramTableAutoOn ? messages.autoOn : messages.autoOff)}</Chip>
      )}
    </SettingRow>
  )
}
