import { BENCHMARK_BOARD_URL } from '../../../shared/addresses.ts'

/**
 * The URL of the benchmark's results board, which an environment variable can override. The catalog and publications
 * share it.
 */
export const boardUrl = (): string => process.env.QUORVANE_BENCH_PUBLISH_URL?.trim() || BENCHMARK_BOARD_URL
