/**
 * For a long section of the panel. A run brings news several times a second, and what is scrolled out of sight is not
 * to be laid out and painted for it. It reaches to the edge of the card, since nothing is painted outside of it.
 */
export const seenSection = '-mx-4 -my-1 px-4 py-1 [contain-intrinsic-size:auto_600px] [content-visibility:auto]'
