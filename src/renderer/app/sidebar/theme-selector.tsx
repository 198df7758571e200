import Monitor from 'lucide-react/icons/monitor'
import Moon from 'lucide-react/icons/moon'
import Sun from 'lucide-react/icons/sun'
import { useIntl } from 'react-intl'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { themeSelectorMessages as messages } from '../../foundation/theme/messages.ts'
import { useTheme } from '../../foundation/theme/theme-provider.tsx'

const choices = [
  ['system', Monitor],
  ['light', Sun],
  ['dark', Moon],
] as const

export function ThemeSelector() {
  const { formatMessage } = useIntl()
  const { userThemePreference, setUserThemePreference } = useTheme()
  return (
    <Segmented
      aria-label={formatMessage(messages.theme)}
      options={choices.map(([value, Icon]) => {
        const name = formatMessage(messages[value])
        return {
          value,
          icon: <Icon />,
          label: <span className="sr-only">{name}</span>,
          title: name,
          testId: `theme-${value}`,
        }
      })}
      value={userThemePreference}
      onChange={setUserThemePreference}
      className="flex w-full *:flex-1"
    />
  )
}
