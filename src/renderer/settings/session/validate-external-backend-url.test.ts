import { expect, test } from 'vitest'
import { validateExternalBackendUrl } from './validate-external-backend-url.ts'

test.each([
  ['', 'AA:BB'],
  ['http://engine/myacp', ' '],
  ['HTTPS://engine', 'AA:BB'],
])('accepts the address "%s" with the fingerprint "%s"', (url, fingerprint) => {
  expect(validateExternalBackendUrl(url, fingerprint)).toBeUndefined()
})

test.each([
  ['  ', '', 'urlFormatError'],
  ['ftp://engine', '', 'urlProtocolError'],
  ['http://engine/acp/', '', 'urlBaseError'],
  ['http://engine/#top', '', 'urlBaseError'],
  ['http://engine', 'AA:BB', 'fingerprintRequiresHttps'],
])('rejects the address "%s" with the fingerprint "%s" because of %s', (url, fingerprint, problem) => {
  expect(validateExternalBackendUrl(url, fingerprint)).toBe(problem)
})
