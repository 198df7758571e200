import type { CanonicalModelInfo } from '../../../../shared/protocol/providers.ts'

/** For a million tokens. */
export type Price = Partial<Pick<CanonicalModelInfo, 'inputTokenCost' | 'outputTokenCost' | 'currency'>>

export const hasPrice = ({ inputTokenCost, outputTokenCost }: Price = {}) =>
  (inputTokenCost ?? outputTokenCost ?? null) !== null

const costOf = (tokens: number, price: number | null | undefined) => (tokens * (price ?? 0)) / 1_000_000

interface Used {
  inputTokens: number
  outputTokens: number
  /** What the engine says that the answers have cost. */
  accumulatedCost?: number
}

/** What a chat has cost, for what was read and what was written, unless nobody knows. */
export function chatCost({ inputTokens, outputTokens, accumulatedCost }: Used, price: Price = {}) {
  const written = costOf(outputTokens, price.outputTokenCost)
  const isFree = hasPrice(price) && written + costOf(inputTokens, price.inputTokenCost) === 0
  const total = accumulatedCost ?? (isFree ? 0 : undefined)
  if (total === undefined) return undefined
  // What is read from a cache costs less than the price says, and what is written never does.
  const output = Math.min(written, total)
  return { total, input: total - output, output }
}
