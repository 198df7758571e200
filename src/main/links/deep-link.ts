import { decodedUri } from '../../shared/decoded-uri.ts'

/** For logs: a link may carry a token, a key or the person's own words. */
export const redactLink = (link: string): string => link.replace(/([?&#](?:autorun|key|prompt)=)[^&#]*/gi, '$1REDACTED')

export function parseDeepLink(link: string): URL {
  // The URL parser's own error repeats the whole link, secrets included.
  if (!URL.canParse(link)) throw new Error(`This link cannot be read: ${redactLink(link)}`)
  return new URL(link)
}

export interface RecipeLink {
  recipeDeeplink: string
  recipeParameters?: Record<string, string>
}

/** The recipe of a recipe or bot link. What is wrong with it goes to `warn`. */
export function parseRecipeDeepLink(link: string, warn: (text: string) => void): RecipeLink | undefined {
  const url = parseDeepLink(link)
  let config = url.searchParams.get('config')
  if (config && !link.includes(config)) {
    // Form decoding turns "+" into a blank, and encoded recipes are full of them.
    const raw = /[?&]config=([^&#]*)/.exec(link)?.[1] ?? ''
    try {
      config = decodeURIComponent(raw)
    } catch (error) {
      warn(`[Main] parseRecipeDeeplink - Failed to decode: ${(error as Error).message}`)
      return undefined
    }
  }
  if (!config) return undefined

  const recipeParameters: Record<string, string> = {}
  for (const part of url.search.slice(1).split('&')) {
    const [, name, value] = /^([^=]*)=(.*)$/s.exec(part) ?? []
    if (name && value !== undefined && name !== 'config' && name !== 'scheduledJob')
      recipeParameters[name] = decodedUri(value)
  }
  return Object.keys(recipeParameters).length > 0
    ? { recipeDeeplink: config, recipeParameters }
    : { recipeDeeplink: config }
}

/** The session that a resume link names. */
export function sessionOfLink({ pathname }: URL): string | undefined {
  try {
    return decodeURIComponent(pathname.replace(/^\/+/, '')).trim() || undefined
  } catch {
    return undefined
  }
}
