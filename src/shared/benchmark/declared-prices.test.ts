import { expect, test } from 'vitest'
import { billDetailLine, cachedPriceProblem, estimateDeclaredCost } from './billing.ts'

test('estimates the cost from the user’s prices, and asks for a price of cached tokens', () => {
  const tokens = { promptTokens: 2_000_000, cachedTokens: 1_000_000, completionTokens: 500_000 }
  const prices = { inputUsdPerMTok: 2, outputUsdPerMTok: 8 }
  expect(estimateDeclaredCost(tokens, { ...prices, cachedInputUsdPerMTok: 0.5 })).toBe(6.5)
  expect(cachedPriceProblem(tokens, prices)).toContain('read 1,000,000 cached prompt tokens')
  expect(cachedPriceProblem({ ...tokens, cachedTokens: 0 }, prices)).toBeNull()
  expect(billDetailLine({ tokens: { prompt: 1234567, cached: 400000, completion: 12345 } })).toBe(
    'prompt 1,234,567 (cached 400,000) · completion 12,345',
  )
})
