export const BENCHMARK_PATH = '/benchmark'

const route = (query: Record<string, string>) => `${BENCHMARK_PATH}?${new URLSearchParams(query)}`

export const benchmarkRunRoute = (era: string, run?: string) => route({ era, ...(run && { run }) })
export const benchmarkSeriesRoute = (era: string, series: string) => route({ era, series })
export const benchmarkFamilyRoute = (family: string) => route({ family })
export const NEW_RUN_ROUTE = route({ new: '1' })
