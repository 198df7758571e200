import { createIntl } from 'react-intl'
import { expect, test } from 'vitest'
import { extractCodeDigits, formatCodeCountdown, linkRouteSummary, maskEmail } from './link-texts.ts'

test('at sign-in, masks the email address, counts down, and reads the digits of a pasted code', () => {
  expect(['ada@example.org', 'a@b', '@b', 'nobody'].map(maskEmail)).toEqual(['a**@example.org', 'a*@b', '@b', 'nobody'])
  expect([125, 0].map(formatCodeCountdown)).toEqual(['2:05', '0:00'])
  expect(extractCodeDigits('Code: 123 456-7')).toBe('123456')
})

test.each([
  [
    'shows an error with the address whose last request failed',
    { path: 'tailnet', ip: '100.1.1.1', lastFailure: 'reset' },
    'err',
    '(100.1.1.1) — the last request failed',
  ],
  ['warns that a connection runs through Tailscale Funnel', { host: 'Box.tail1.TS.net.' }, 'warn', 'Funnel'],
  [
    'suggests restarting Tailscale after a failed request through Funnel',
    { host: 'box.tail1.ts.net', lastFailure: 'reset' },
    'err',
    'restart Tailscale on box',
  ],
  ['shows a host outside Tailscale as a public address', { host: 'bits.net' }, 'secondary', 'Public address'],
] as const)('%s', (_, route, tone, words) =>
  expect(linkRouteSummary(createIntl({ locale: 'en' }), { path: 'public', host: '', decidedAt: '', ...route })).toEqual(
    {
      tone,
      text: expect.stringContaining(words),
    },
  ),
)
