/** Shows a system notification, but only if no window of Vesk has focus and the user has turned notifications on. */
export async function notifyIfAway(notification: { title: string; body: string }): Promise<void> {
  const { getSetting, isAnyWindowFocused, showNotification } = window.desktopBridge
  try {
    const [isWanted, isLooking] = await Promise.all([getSetting('enableNotifications'), isAnyWindowFocused()])
    if (isWanted === true && !isLooking) showNotification(notification)
  } catch (error) {
    console.warn('Failed to show a notification:', error)
  }
}
