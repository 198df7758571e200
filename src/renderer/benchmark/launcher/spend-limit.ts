export type SpendLimit = { kind: 'empty' } | { kind: 'invalid' } | { kind: 'ok'; usd: number }

/** An amount in dollars as people type it. A comma could mean thousands or cents, so it is not guessed at. */
export function parseSpendLimit(text: string): SpendLimit {
  const amount = text.trim().replace(/^\$/, '')
  if (amount === '') return { kind: 'empty' }
  const usd = /^\d+(\.\d+)?$/.test(amount) ? Number(amount) : 0
  return usd > 0 && Number.isFinite(usd) ? { kind: 'ok', usd } : { kind: 'invalid' }
}
