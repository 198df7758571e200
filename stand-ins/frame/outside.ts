/** What reached the desktop: kept for tests, which ask for it through the control channel. */
interface OutsideEvent {
  kind: 'open-external' | 'open-path' | 'show-item' | 'notification' | 'trash'
  [detail: string]: unknown
}

export const outsideEvents: OutsideEvent[] = []

export const noteOutside = (event: OutsideEvent): void => {
  outsideEvents.push(event)
  if (outsideEvents.length > 1000) outsideEvents.shift()
}
