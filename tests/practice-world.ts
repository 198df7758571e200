import type { Vesk } from './vesk.ts'

/** Changes parts of the world, such as its Macs. */
export const set = (vesk: Vesk, parts: Record<string, object>) => vesk.engine({ do: 'set', parts })
export const setThisMac = (vesk: Vesk, record: object) => set(vesk, { 'mac-self': record })
export const setStudio = (vesk: Vesk, record: object) => set(vesk, { 'mac-studio': record })

/** Says how the benchmark's builds go. */
export const order = (vesk: Vesk, orders: object) => vesk.write('.practice/benchmark.json', JSON.stringify(orders))
