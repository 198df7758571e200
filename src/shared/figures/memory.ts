/**
 * Memory is counted in three units, and two of them are written "GB": the engine's tile, the tray and the split count
 * 2³⁰ bytes; the memory settings count 10⁹; the GPU wired limit counts 2²⁰ and writes "MB". The texts carry the unit.
 */
export const BYTES_PER_GIB = 1024 ** 3
export const BYTES_PER_DECIMAL_GB = 1e9
export const BYTES_PER_MIB = 1024 ** 2

export const bytesToGiB = (bytes: number) => bytes / BYTES_PER_GIB
export const bytesToDecimalGB = (bytes: number) => bytes / BYTES_PER_DECIMAL_GB
export const bytesToMiB = (bytes: number) => bytes / BYTES_PER_MIB

export const oneDecimal = (value: number) => value.toFixed(1)

/** GB of 2³⁰ bytes: 12.5. */
export const binaryGB = (bytes: number) => oneDecimal(bytesToGiB(bytes))
/** GB of 10⁹ bytes: 13.42. */
export const decimalGB = (bytes: number) => bytesToDecimalGB(bytes).toFixed(2)

/** 0.125 as 12.5. */
export const ratioPercent = (ratio: number) => oneDecimal(ratio * 100)

/** A typed percentage as a ratio, to a tenth of a percent. */
export function parsePercentRatio(text: string): number | null {
  const percent = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(percent) ? Math.round(percent * 10) / 1000 : null
}
