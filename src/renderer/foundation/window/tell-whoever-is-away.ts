/** The system tells what happened, to a person who looks at no window of Vesk and wants to hear of it. */
export async function tellWhoeverIsAway(notification: { title: string; body: string }): Promise<void> {
  const { getSetting, isAnyWindowFocused, showNotification } = window.desktopBridge
  try {
    const [isWanted, isLooking] = await Promise.all([getSetting('enableNotifications'), isAnyWindowFocused()])
    if (isWanted === true && !isLooking) showNotification(notification)
  } catch (error) {
    console.warn('Failed to show a notification:', error)
  }
}
