/** A ref for what has to come where the person looks: its dialog or page may be scrolled to another place. */
export const reveal = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })
