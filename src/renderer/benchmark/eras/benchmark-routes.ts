export const BENCHMARK_PATH = '/benchmark'

const benchmarkRoute = (query: Record<string, string>) => `${BENCHMARK_PATH}?${new URLSearchParams(query)}`

export const benchmarkRunRoute = (era: string, run?: string) => benchmarkRoute({ era, ...(run && { run }) })
export const benchmarkSeriesRoute = (era: string, series: string) => benchmarkRoute({ era, series })
export const benchmarkFamilyRoute = (family: string) => benchmarkRoute({ family })
export const NEW_RUN_ROUTE = benchmarkRoute({ new: '1' })
