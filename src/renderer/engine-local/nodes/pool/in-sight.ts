/** A failure has to come where the person looks, and the dialog or the page may be scrolled to another place. */
export const reveal = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })
