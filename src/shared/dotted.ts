/** The parts that are there, in one line. */
export const dotted = (...parts: (string | false | 0 | null | undefined)[]) => parts.filter(Boolean).join(' · ')
