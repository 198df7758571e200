import type { WebContents } from 'electron'

/** No page is drawn smaller or larger, whatever it was asked. */
const LIMITS = { smallest: 0.25, largest: 5 }

/** How many pixels of the screen one of the page's takes. What a page tells of sizes is in its own. */
export const zoomOf = (page: WebContents): number =>
  Math.min(Math.max(page.getZoomFactor(), LIMITS.smallest), LIMITS.largest)
