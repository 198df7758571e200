import Monitor from 'lucide-react/icons/monitor'
import Moon from 'lucide-react/icons/moon'
import Sun from 'lucide-react/icons/sun'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { SettingAlert } from '../../foundation/kit/setting-alert.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { themeSelectorMessages as messages } from '../../foundation/theme/messages.ts'
import { useTheme } from '../../foundation/theme/theme-provider.tsx'
import { useSettingWrite } from '../cards/use-setting.ts'

const CHOICES = [
  ['light', Sun, 'light-mode-button'],
  ['dark', Moon, 'dark-mode-button'],
  ['system', Monitor, 'system-mode-button'],
] as const

export function ThemeModeButtons({
  className,
  hideTitle = false,
  horizontal = false,
}: {
  className?: string
  hideTitle?: boolean
  horizontal?: boolean
}) {
  const { formatMessage } = useIntl()
  const { userThemePreference, storeUserThemePreference } = useTheme()
  const { failure, save } = useSettingWrite('theme', formatMessage(messages.theme))
  return (
    <div className={cn('flex flex-col gap-2', className)}>
      {!hideTitle && <p className={typeScale.meta}>{formatMessage(messages.theme)}</p>}
      <div className={cn('gap-2', horizontal ? 'flex flex-wrap' : 'grid grid-cols-3')}>
        {CHOICES.map(([preference, Icon, testId]) => (
          <Button
            key={preference}
            data-testid={testId}
            aria-pressed={preference === userThemePreference}
            variant={preference === userThemePreference ? 'primary' : 'secondary'}
            icon={<Icon />}
            onClick={() => void save(() => storeUserThemePreference(preference))}
          >
            {formatMessage(messages[preference])}
          </Button>
        ))}
      </div>
      <SettingAlert failure={failure} />
    </div>
  )
}
