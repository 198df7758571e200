import { ERROR_TAIL, LINK_RELAY_FAILED } from '../../../shared/engine-words.ts'
import { PRODUCT_NAMES } from '../../../shared/product.ts'

/** The answer came from another Mac, which lost the request or could not be reached. */
export interface LinkDrop {
  /** What had been written until then. */
  answer: string
  raw: string
  peerId: string
  /** The Mac had begun with it. */
  inFlight: boolean
  cause?: 'quit' | 'restart'
  /** As the failure calls it. */
  macName?: string
}

const PRODUCT = `${PRODUCT_NAMES}\\b`

const LOST = new RegExp(`${LINK_RELAY_FAILED}Link peer '([^']+)' lost this request in flight`)
const UNREACHED = new RegExp(`${LINK_RELAY_FAILED}cannot reach Link peer '([^']+)'`)
const NAMED = new RegExp(`(?:in flight|cannot reach Link peer '[^']+'): (.+?) (?:quit|is restarting) ${PRODUCT}`, 's')
const RESTARTS = new RegExp(`is restarting ${PRODUCT}`)
const QUIT = new RegExp(`\\bquit ${PRODUCT}`)

export function parseLinkDrop(text: string): LinkDrop | undefined {
  const start = text.lastIndexOf(ERROR_TAIL)
  if (start < 0) return
  const raw = text.slice(start).trim()
  const lost = LOST.exec(raw)
  const peerId = (lost ?? UNREACHED.exec(raw))?.[1]
  if (!peerId) return
  const macName = NAMED.exec(raw)?.[1]?.trim()
  const cause = RESTARTS.test(raw) ? 'restart' : QUIT.test(raw) ? 'quit' : undefined
  return {
    answer: text.slice(0, start),
    raw,
    peerId,
    inFlight: lost !== null,
    ...(cause && { cause }),
    ...(macName && { macName }),
  }
}
