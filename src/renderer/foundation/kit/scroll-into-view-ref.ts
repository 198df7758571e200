/** A ref callback that scrolls an element into view, because its dialog or page may be scrolled to another position. */
export const scrollIntoViewRef = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })
