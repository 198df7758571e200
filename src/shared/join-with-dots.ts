/** Joins the parts with dots, skipping empty ones. */
export const joinWithDots = (...parts: (string | false | 0 | null | undefined)[]) => parts.filter(Boolean).join(' · ')
