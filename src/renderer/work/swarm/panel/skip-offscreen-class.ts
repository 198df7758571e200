/**
 * For long sections of the panel. A run is updated several times a second, so the browser should skip layout and
 * painting for sections that are scrolled out of view. They extend to the edge of the card, because anything that
 * overflows them, such as a focus ring, is clipped.
 */
export const skipOffscreenClass = '-mx-4 -my-1 px-4 py-1 [contain-intrinsic-size:auto_600px] [content-visibility:auto]'
