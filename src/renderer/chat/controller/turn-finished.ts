import type { IntlShape } from 'react-intl'
import { turnFinishedMessages as messages } from '../messages.ts'

/** Tells a person who is not looking that their task is done. */
export async function showTurnFinished({ formatMessage }: IntlShape): Promise<void> {
  const { getSetting, isAnyWindowFocused, showNotification } = window.desktopBridge
  try {
    const [isWanted, isLooking] = await Promise.all([getSetting('enableNotifications'), isAnyWindowFocused()])
    if (isWanted === true && !isLooking)
      showNotification({ title: formatMessage(messages.title), body: formatMessage(messages.body) })
  } catch (error) {
    console.warn('Failed to show task completion notification:', error)
  }
}
