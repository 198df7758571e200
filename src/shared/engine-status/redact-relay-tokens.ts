const RELAY_TOKEN = /\/relay\/[^\p{White_Space}/?#"<>`{}\\]+/gu

/**
 * Hides the path segment after "/relay/". It's the key to another Mac's engine, so it must never be shown or logged.
 * The main process also removes it from the snapshots that it sends to pages.
 */
export function redactRelayTokens(text: string): string
export function redactRelayTokens(text: string | null | undefined): string | null
export function redactRelayTokens(text: string | null | undefined): string | null {
  return text?.replace(RELAY_TOKEN, '/relay/…') ?? null
}
