/** A prompt without what the chat put before the person's own words. */
export const stripTurnContext = (text: string) =>
  text.replace(/^[\s\S]*?<\/turn-context\s*>\s*/i, '').trim() || text.trim()
