export interface ByteRange {
  start: number
  /** The last byte, which belongs to the range. */
  end: number
}

/** What a "range" header asks of a file of this size: all of it without a header, and nothing that can be served when invalid. */
export function parseByteRange(header: string | null, size: number): ByteRange | 'all' | 'invalid' {
  if (header === null) return 'all'
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (size === 0 || !(first || last)) return 'invalid'
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return Number.isSafeInteger(start) && start <= end && start < size ? { start, end } : 'invalid'
}
