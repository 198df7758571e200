/** A result on the board. */
export interface PublishedEntry {
  url: string | null
  title: string
  score: number
  /** Null for one that was found on the board. */
  publishedAt: string | null
  source: 'app' | 'board'
}

/** US dollars for a million tokens. */
export interface DeclaredPrices {
  inputUsdPerMTok: number
  outputUsdPerMTok: number
  cachedInputUsdPerMTok?: number
}

export interface PublishRequest {
  title: string
  /** Without one, the latest result is published. */
  runKey?: string
  /** Alone, also when it is one of a series. */
  separately?: true
  /** The person was shown this build by itself. One that has become part of a pair meanwhile is not posted. */
  isShownAlone?: true
  declaredPrices?: DeclaredPrices
}

/** What the board answered of one build, and what could not go along. */
export interface PublishNotes {
  url?: string | null
  baseline?: unknown
  coupled?: unknown
  comparisonReceipt?: unknown
  /** What the board made of the operator key. */
  operator?: unknown
  priceWarning?: string
  operatorWarning?: string
  cohortProblem?: string
  tokenUsageLine?: string
  tokenProblem?: string
}

export interface PublishedBuild extends PublishNotes {
  index: 1 | 2
  ok: boolean
  alreadyLive?: true
  error?: string
  status?: number | 'error'
}

export interface PublishAnswer extends PublishNotes {
  ok: boolean
  error?: string
  message?: string
  /** The HTTP status of a refusal; "error" for a frozen benchmark. */
  status?: number | 'error'
  /** The members below are those of a series. */
  builds?: PublishedBuild[]
  pair?: boolean
  pairWarning?: string
  partial?: boolean
  couplingRefused?: boolean
}

/** Where a build's model ran. */
export type RunRoute = 'local' | 'cloud' | 'unknown'

export interface PublishSuggestion {
  title: string | null
  local: boolean
  route: RunRoute
}

export interface OperatorKeyStatus {
  saved: boolean
  /** Whether there is a keychain to store one. */
  available: boolean
}
