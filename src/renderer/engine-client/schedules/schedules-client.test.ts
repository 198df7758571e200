import { expect, it } from 'vitest'
import { toScheduleError } from './schedules-client.ts'

it.each([
  ['the details of an error', { error: { data: 'Detail', message: 'General' } }, 'Detail'],
  ['the message of an error if its details are not a text', { data: { reason: 'x' }, message: 'General' }, 'General'],
  ['a default text if the details of an error are empty', { data: '', message: 'General' }, 'Fallback'],
  ['a default text if the error is missing', undefined, 'Fallback'],
])('shows %s', (_, failure, text) => {
  expect(toScheduleError(failure, 'Fallback').message).toBe(text)
})
