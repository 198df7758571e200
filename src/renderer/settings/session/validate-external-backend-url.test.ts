import { expect, test } from 'vitest'
import { validateExternalBackendUrl } from './validate-external-backend-url.ts'

test.each([
  ['', 'AA:BB', undefined],
  ['  ', '', 'urlFormatError'],
  ['ftp://engine', '', 'urlProtocolError'],
  ['http://engine/acp/', '', 'urlBaseError'],
  ['http://engine/#top', '', 'urlBaseError'],
  ['http://engine/myacp', ' ', undefined],
  ['http://engine', 'AA:BB', 'fingerprintRequiresHttps'],
  ['HTTPS://engine', 'AA:BB', undefined],
])('reports for the address "%s" with the fingerprint "%s" the problem %s', (url, fingerprint, problem) => {
  expect(validateExternalBackendUrl(url, fingerprint)).toBe(problem)
})
