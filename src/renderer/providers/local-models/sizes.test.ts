import { expect, it } from 'vitest'
import { formatByteSize, formatLocalModelSize, formatTimeLeft } from './sizes.ts'

it.each([
  [formatLocalModelSize(5_000_000_000), '4.7GB'],
  [formatLocalModelSize(3_500_000), '3MB'],
  [formatByteSize(999), '999B'],
  [formatByteSize(3_500), '3KB'],
  [formatByteSize(5_000_000_000), '4.7GB'],
  [formatTimeLeft(90), '~2m remaining'],
  [formatTimeLeft(30), '~30s remaining'],
  [formatTimeLeft(0), ''],
])('%s', (text, expected) => expect(text).toBe(expected))
