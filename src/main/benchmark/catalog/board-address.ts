import { BENCHMARK_BOARD_URL } from '../../../shared/addresses.ts'

/** A variable can name another board. Its path is that of the catalog and of publications alike. */
export const boardAddress = (): string => process.env.QUORVANE_BENCH_PUBLISH_URL?.trim() || BENCHMARK_BOARD_URL
