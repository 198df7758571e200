import CircleOff from 'lucide-react/icons/circle-off'
import { FormattedMessage } from 'react-intl'
import { settingMessages } from '../../foundation/kit/messages.ts'

/**
 * Explains that the engine ignores a setting. Shown with a control that is disabled because its key is in the engine's
 * `ignoredSettings`.
 */
export const IgnoredSettingNote = () => (
  <p className="flex items-center gap-1.5 text-qv-meta text-qv-ink-2">
    <CircleOff aria-hidden className="size-3 shrink-0" />
    <FormattedMessage {...settingMessages.ignored} />
  </p>
)
