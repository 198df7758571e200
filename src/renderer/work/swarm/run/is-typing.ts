const LONGEST_PAUSE_MS = 1000

let typedAt = Number.NEGATIVE_INFINITY
window.addEventListener('input', ({ timeStamp }) => void (typedAt = timeStamp), { capture: true, passive: true })

/** Whether somebody is writing in this window. */
export const isTyping = () => performance.now() - typedAt < LONGEST_PAUSE_MS
