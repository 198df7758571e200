import { expect, test } from 'vitest'
import { formatSystemDetails, problemReportMailto, shortenModelPath } from './report-text.ts'

test.each([
  ['/Users/ada/models/small/', 'small'],
  ['~/models/small', 'small'],
  ['C:\\Users\\ada\\small', 'small'],
  ['maker/small', 'maker/small'],
])('leaves the user’s folders out of the reported model: %s is reported as %s', (model, reported) =>
  expect(shortenModelPath(model)).toBe(reported),
)

test('says which system details are unknown', () => {
  const system = { app_version: '1', os: 'Linux', os_version: '6', architecture: 'arm64', provider: null }
  expect(formatSystemDetails(system, '').split('\n')).toEqual([
    'Vesk desktop: version not reported',
    'Vesk engine: 1',
    'OS: Linux 6 (arm64)',
    'Provider: not set',
    'Model: not set',
    'Extensions: none',
  ])
})

test('puts the whole text into the email, and a reply address only if the user entered one', () => {
  const body = (...given: Parameters<typeof problemReportMailto>) =>
    new URL(problemReportMailto(...given)).searchParams.get('body')
  expect(body(' a&cc=b #1 ', ' ', null)).toBe('a&cc=b #1')
  expect(body('Broken', ' ada@b.example ', 'OS')).toBe(
    'Broken\n\n--- System details (attached by the sender) ---\nOS\n\nReply to: ada@b.example',
  )
})
