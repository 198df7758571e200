/** What both Node and a page have beyond the language. Only the check of this folder reads this; each side has its own. */
declare function setTimeout(run: () => void, ms?: number): unknown
declare function clearTimeout(timer: unknown): void
declare class URL {
  constructor(url: string)
  protocol: string
  origin: string
  host: string
  hostname: string
  pathname: string
  search: string
  hash: string
}
