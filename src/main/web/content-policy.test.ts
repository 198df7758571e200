import { expect, it } from 'vitest'
import { buildCsp } from './content-policy.ts'

const LOOPBACK =
  "'self' http://127.0.0.1:* https://127.0.0.1:* ws://127.0.0.1:* wss://127.0.0.1:* http://localhost:* https://localhost:* ws://localhost:* wss://localhost:*"

it.each([
  ['local engines only, if no other one is set up', undefined, '', true],
  ['local engines only, if the external one is switched off', { enabled: false, url: 'http://box:80' }, '', true],
  ['local engines only, if the external one has no address', { enabled: true, url: '' }, '', true],
  ['local engines only, if the address of the external one is invalid', { enabled: true, url: 'not a url' }, '', true],
  [
    'an external engine over TLS',
    { enabled: true, url: 'https://box:8443/acp?token=x' },
    ' https://box:8443 wss://box:8443',
    true,
  ],
  [
    'an external engine over plain HTTP',
    { enabled: true, url: 'http://box:3000' },
    ' http://box:3000 ws://box:3000',
    false,
  ],
])('lets pages connect to %s', (_name, backend, more, upgrades) => {
  const policy = buildCsp(backend && { secret: '', ...backend })
  expect(policy.split(';').find((directive) => directive.startsWith('connect-src'))).toBe(
    `connect-src ${LOOPBACK}${more}`,
  )
  expect(policy.endsWith('upgrade-insecure-requests;')).toBe(upgrades)
  expect(policy).toMatch(/^default-src 'self';style-src 'self' 'unsafe-inline';/)
})
