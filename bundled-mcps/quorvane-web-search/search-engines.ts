import type { WebBrowser } from './web-browser.ts'

export interface SearchResult {
  title: string
  url: string
  snippet: string
}

interface Engine {
  name: string
  address: (query: string) => string
}

const ENGINES: Engine[] = [
  { name: 'Yahoo', address: (query) => `https://search.yahoo.com/search?p=${encodeURIComponent(query)}` },
  { name: 'Brave Search', address: (query) => `https://search.brave.com/search?q=${encodeURIComponent(query)}` },
]

/** Runs inside a page of results: every link with a heading, and the text beside it. It can use nothing from outside itself. */
export function linksWithHeadings(): SearchResult[] {
  const tidy = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim()
  return Array.from(document.querySelectorAll('a[href]')).flatMap((link) => {
    const heading = link.closest('h2,h3') ?? link.querySelector('h2,h3,[class*="title" i]')
    const title = tidy(heading?.textContent)
    if (!heading || !title) return []
    let entry: Element = link
    // The entry is the widest box around the link that holds no other entry's heading.
    while (entry.parentElement && entry.parentElement.querySelectorAll('h2,h3,a [class*="title" i]').length <= 1)
      entry = entry.parentElement
    const texts = Array.from(entry.querySelectorAll('p,div,span'))
      .filter((box) => {
        const isBelow = heading.compareDocumentPosition(box) === Node.DOCUMENT_POSITION_FOLLOWING
        return isBelow && !box.querySelector('p,div')
      })
      .map((box) => tidy(box.textContent))
    const snippet = texts.reduce((longest, text) => (text.length > longest.length ? text : longest), '')
    return [{ title, url: (link as HTMLAnchorElement).href, snippet }]
  })
}

/**
 * Runs there too. A page of results shows again what was searched for; one that asks for consent, or whether a person
 * looks at it, does not.
 */
export function isAnswerTo(query: string): boolean {
  const asksWho = document.querySelector('[id*="captcha" i],[class*="captcha" i],[src*="captcha" i]')
  const tidy = (text: string) => text.replace(/\s+/g, ' ').trim()
  const fields = Array.from(document.querySelectorAll<HTMLInputElement>('input,textarea'))
  return !asksWho && fields.some(({ value }) => tidy(value) === tidy(query))
}

/** The page behind a link that first goes past the search engine's counter. */
export function targetOf(url: string): string {
  const counted = /\/RU=([^/]+)\//.exec(url)?.[1]
  try {
    return counted ? decodeURIComponent(counted) : url
  } catch {
    return url
  }
}

const siteOf = (url: string) => new URL(url).hostname.split('.').slice(-2).join('.')

export function tidyResults(found: SearchResult[], engineUrl: string, count: number): SearchResult[] {
  const results = new Map<string, SearchResult>()
  for (const result of found) {
    const url = targetOf(result.url)
    if (!/^https?:/.test(url) || !URL.canParse(url) || siteOf(url) === siteOf(engineUrl) || results.has(url)) continue
    results.set(url, { ...result, url })
  }
  return [...results.values()].slice(0, count)
}

export interface Found {
  results: SearchResult[]
  /** Why engines that were asked gave no answer, in a sentence each. */
  refusals: string[]
}

/** Asks one engine after the other until one has results. It fails when none has answered. */
export async function searchInBrowser(
  browser: WebBrowser,
  query: string,
  count: number,
  engines = ENGINES,
): Promise<Found> {
  const refusals: string[] = []
  for (const { name, address } of engines) {
    const url = address(query)
    try {
      const { found, isAnswer } = await browser.read(url, async (page) => ({
        found: await page.evaluate(linksWithHeadings),
        isAnswer: await page.evaluate(isAnswerTo, query),
      }))
      const results = tidyResults(found, url, count)
      if (results.length > 0) return { results, refusals }
      if (!isAnswer) refusals.push(`${name} would not answer: it asks for consent, or takes this for a robot.`)
    } catch (error) {
      refusals.push(`${name} could not be reached: ${(error as Error).message}`)
    }
  }
  if (refusals.length === engines.length) throw new Error(`No search engine has answered. ${refusals.join(' ')}`)
  return { results: [], refusals }
}

/** Fields that an answer lacks come as empty texts. */
export async function searchWithSerper(key: string, query: string, count: number): Promise<SearchResult[]> {
  const response = await fetch('https://google.serper.dev/search', {
    method: 'POST',
    headers: { 'X-API-KEY': key, 'Content-Type': 'application/json' },
    body: JSON.stringify({ q: query, num: count }),
    signal: AbortSignal.timeout(20_000),
  }).catch((error) => {
    throw new Error(`Serper could not be reached: ${error.cause?.message ?? error.message}`)
  })
  if (response.status === 401 || response.status === 403) throw new Error('Serper refused the key in SERPER_API_KEY.')
  if (!response.ok) throw new Error(`Serper answered ${response.status} ${response.statusText}`.trim())
  const { organic = [] } = (await response.json()) as { organic?: Record<string, string>[] }
  return organic.slice(0, count).map(({ title = '', link = '', snippet = '' }) => ({ title, url: link, snippet }))
}
