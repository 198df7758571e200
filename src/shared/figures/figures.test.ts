import { expect, it } from 'vitest'
import { formatCompactCount, formatCount, formatTokenRate } from './counts.ts'
import { formatDownloadedSize, formatDownloadSize, formatFileSize, formatModelSize } from './sizes.ts'

it.each([
  ['the count 999', formatCompactCount(999), '999'],
  ['the count 9999', formatCompactCount(9999), '10.0k'],
  ['the count 12345', formatCompactCount(12_345), '12k'],
  ['the total 1000', formatCount(1000), '1.0K'],
  ['the total 1500000', formatCount(1_500_000), '1.5M'],
  ['99.96 tokens per second', formatTokenRate(99.96, 'en'), '100.0'],
  ['100 tokens per second', formatTokenRate(100, 'de'), '100'],
  ['an empty file', formatFileSize(0), '0 B'],
  ['a file of 1023 bytes', formatFileSize(1023), '1 KB'],
  ['a file of 1 MiB', formatFileSize(1024 ** 2), '1 MB'],
  ['a file of 1 GiB', formatFileSize(1024 ** 3), '1.00 GB'],
  ['a model of unknown size', formatModelSize(-1), 'unknown size'],
  ['a model of 50 MiB', formatModelSize(50 * 1024 ** 2), '50 MB'],
  ['a model of 5 GiB', formatModelSize(5 * 1024 ** 3), '5.0 GB'],
  ['a model of 10 GiB', formatModelSize(10 * 1024 ** 3), '10 GB'],
  ['a model with a download size of 5 billion bytes', formatDownloadSize(5_000_000_000), '4.7GB'],
  ['a model with a download size of 3.5 million bytes', formatDownloadSize(3_500_000), '3MB'],
  ['the progress of a download after 999 bytes', formatDownloadedSize(999), '999B'],
  ['the progress of a download after 3500 bytes', formatDownloadedSize(3_500), '3KB'],
  ['the progress of a download after 5 billion bytes', formatDownloadedSize(5_000_000_000), '4.7GB'],
])('shows %s as $2', (_what, text, expected) => expect(text).toBe(expected))
