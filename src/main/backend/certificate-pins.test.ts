import { expect, test } from 'vitest'
import { normalizeFingerprint, pinHostCertificate, verifyOrPinCertificate } from './certificate-pins.ts'

const one = 'AA:01'
const two = 'BB:02'

test('converts certificate fingerprints in different formats to the same format', () => {
  expect(normalizeFingerprint('sha256/AP8Q')).toBe('00:FF:10')
  expect(normalizeFingerprint('00:ff:10')).toBe('00:FF:10')
})

test('trusts only the first certificate that a host presents if none was known before', () => {
  const { pin, release } = pinHostCertificate('Engine.Example')
  expect(verifyOrPinCertificate('other.example', one)).toBe(false)
  expect(verifyOrPinCertificate('engine.example', one.toLowerCase())).toBe(true)
  expect(pin.fingerprint).toBe(one)
  expect(verifyOrPinCertificate('engine.example', two)).toBe(false)
  expect(verifyOrPinCertificate('ENGINE.example', one)).toBe(true)
  release()
  expect(verifyOrPinCertificate('engine.example', one)).toBe(false)
})

test('trusts a second engine on a host by its own certificate, not by that of the known engine', () => {
  const known = pinHostCertificate('[::1]', one)
  const open = pinHostCertificate('::1')
  expect(verifyOrPinCertificate('::1', one)).toBe(true)
  expect(open.pin.fingerprint).toBeUndefined()
  expect(verifyOrPinCertificate('[::1]', two)).toBe(true)
  expect(open.pin.fingerprint).toBe(two)
  open.release()
  expect(verifyOrPinCertificate('::1', one)).toBe(true)
  known.release()
})
