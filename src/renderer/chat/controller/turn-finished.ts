import { useEffect } from 'react'
import { type IntlShape, useIntl } from 'react-intl'
import { createListeners } from '../../stores/listeners.ts'
import { turnFinishedMessages as messages } from '../messages.ts'

/** A prompt of the person has been answered to its end. */
export const finishedTurns = createListeners<void>('turn-finished')

/** Once for the window, since a turn also ends in a chat that nothing shows. */
export function TurnFinishedNotices() {
  const intl = useIntl()
  useEffect(() => finishedTurns.add(() => void showTurnFinished(intl)), [intl])
  return null
}

/** Tells a person who is not looking that their task is done. */
async function showTurnFinished({ formatMessage }: IntlShape): Promise<void> {
  const { getSetting, isAnyWindowFocused, showNotification } = window.desktopBridge
  try {
    const [isWanted, isLooking] = await Promise.all([getSetting('enableNotifications'), isAnyWindowFocused()])
    if (isWanted === true && !isLooking)
      showNotification({ title: formatMessage(messages.title), body: formatMessage(messages.body) })
  } catch (error) {
    console.warn('Failed to show task completion notification:', error)
  }
}
