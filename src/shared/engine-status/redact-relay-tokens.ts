const RELAY_TOKEN = /\/relay\/[^\p{White_Space}/?#"<>`{}\\]+/gu

/** The segment after "/relay/" is the key to another Mac's engine, and may not be shown, logged or pushed. */
export function redactRelayTokens(text: string): string
export function redactRelayTokens(text: string | null | undefined): string | null
export function redactRelayTokens(text: string | null | undefined): string | null {
  return text?.replace(RELAY_TOKEN, '/relay/…') ?? null
}
