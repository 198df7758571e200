import { useEffect, useState } from 'react'
import { hasProviderBill, type PricingTokens, tokenCountsForPricing } from '../../../shared/benchmark/billing.ts'
import type { RoutedResult } from '../../../shared/benchmark/result.ts'

export interface SeriesBilling {
  isLoaded: boolean
  isCloud: boolean
  /** Whether a build has no bill of its provider, so that prices can be declared. */
  isUnbilled: boolean
  /** Of the builds without a bill. */
  tokens: PricingTokens | null
}

/** What the builds of a series say of their cost. */
export function useSeriesBilling(runKeys: readonly string[]): SeriesBilling {
  const keys = runKeys.join('\n')
  const [read, setRead] = useState<{ keys: string; results: (RoutedResult | null)[] } | null>(null)
  useEffect(() => {
    if (!keys) return
    let isWanted = true
    const results = keys.split('\n').map((key) => window.desktopBridge.benchmarkRunResult(key).catch(() => null))
    void Promise.all(results).then((all) => isWanted && setRead({ keys, results: all }))
    return () => {
      isWanted = false
    }
  }, [keys])

  const isLoaded = keys !== '' && read?.keys === keys
  const results = isLoaded ? read.results : []
  const unbilled = results.filter((result) => result !== null).filter((result) => !hasProviderBill(result.billedCost))
  const counts = unbilled.map(({ modelUsage, telemetry }) => tokenCountsForPricing(modelUsage, telemetry))
  return {
    isLoaded,
    isCloud: isLoaded && results.every((result) => result?.runRoute === 'cloud'),
    isUnbilled: unbilled.length > 0,
    tokens: counts.length > 0 && counts.every((count) => count !== null) ? counts.reduce(addCounts) : null,
  }
}

const addCounts = (a: PricingTokens, b: PricingTokens): PricingTokens => ({
  promptTokens: a.promptTokens + b.promptTokens,
  cachedTokens: a.cachedTokens + b.cachedTokens,
  completionTokens: a.completionTokens + b.completionTokens,
})
