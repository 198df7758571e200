/** The parts that are there, in one line. */
export const dotted = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')
