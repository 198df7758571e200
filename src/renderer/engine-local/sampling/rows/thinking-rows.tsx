import { useIntl } from 'react-intl'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { SettingNoticeRow, SettingRow } from '../../../foundation/kit/setting-row.tsx'
import { AutoOnOff } from './auto-on-off.tsx'
import { thinkingMessages as messages } from './messages.ts'
import type { ProfileRowProps } from './profile-row.ts'

export function ThinkingRows({ model, drafts, setDraft }: ProfileRowProps) {
  const { formatMessage } = useIntl()
  const notice = (text: string) => <SettingNoticeRow testId="mlx-thinking-notice">{text}</SettingNoticeRow>
  if (!model) return notice(formatMessage(messages.notLocal))
  if (!model.thinking) {
    const reason = model.thinkingError
    return notice(reason ? formatMessage(messages.unavailable, { reason }) : formatMessage(messages.notReported))
  }
  const { thinkingSwitch, effortLevels, defaultEffort } = model.thinking
  if (!thinkingSwitch && effortLevels.length === 0) return notice(formatMessage(messages.noControls))

  const effort = drafts.reasoningEffort.trim()
  const isIdle = !!thinkingSwitch && drafts.thinking === 'off'
  const choice = (value: string, label: string) => ({ value, label, testId: `mlx-effort-${value || 'default'}` })
  const efforts = [
    choice(
      '',
      defaultEffort
        ? formatMessage(messages.modelDefaultNamed, { level: defaultEffort })
        : formatMessage(messages.modelDefault),
    ),
    ...effortLevels.map((level) => choice(level, level)),
  ]
  if (effort && !effortLevels.includes(effort))
    efforts.push(choice(effort, formatMessage(messages.notInTemplate, { level: effort })))

  return (
    <>
      {thinkingSwitch && (
        <SettingRow label={formatMessage(messages.thinking)} note={formatMessage(messages.autoNote)}>
          <AutoOnOff
            label={formatMessage(messages.thinking)}
            messages={messages}
            testIdPrefix="mlx-thinking"
            draft={drafts.thinking}
            onChange={(draft) => setDraft('thinking', draft)}
          />
        </SettingRow>
      )}
      {effortLevels.length > 0 && (
        <SettingRow
          label={formatMessage(messages.effort)}
          note={formatMessage(isIdle ? messages.effortIdle : messages.effortNote)}
        >
          <Segmented
            aria-label={formatMessage(messages.effort)}
            options={efforts}
            value={effort}
            onChange={(level) => setDraft('reasoningEffort', level)}
            disabled={isIdle}
            className="flex-wrap"
          />
        </SettingRow>
      )}
    </>
  )
}
