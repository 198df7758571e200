/** After a pause, such as of a hidden window, the text does not jump ahead by more than this. */
const LONGEST_STEP_S = 0.1

interface Typing {
  /** The newest text. */
  target: string
  /** What is shown of it. */
  current: string
  charsPerSec: number
  deltaSeconds: number
}

/** What is shown next of a text that types itself. One that was replaced is there at once. */
export function revealTypedText({ target, current, charsPerSec, deltaSeconds }: Typing): string {
  if (!target.startsWith(current)) return target
  if (current.length >= target.length) return current
  const step = Math.max(1, Math.round(charsPerSec * Math.min(LONGEST_STEP_S, deltaSeconds)))
  return target.slice(0, current.length + step)
}
