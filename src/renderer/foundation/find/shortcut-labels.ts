import type { IntlShape } from 'react-intl'
import { navigationShortcutMessages } from './messages.ts'

export const isMacPlatform = (): boolean => window.desktopBridge?.platform === 'darwin'

export const findShortcutLabel = (): string => (isMacPlatform() ? '⌘F' : 'Ctrl+F')

export function navigationShortcutHint(intl?: IntlShape): string {
  const prefix = isMacPlatform() ? '⌘' : 'Ctrl+'
  const { navigationShortcut } = navigationShortcutMessages
  if (intl) return intl.formatMessage(navigationShortcut, { prefix })
  return navigationShortcut.defaultMessage.replaceAll('{prefix}', prefix)
}
