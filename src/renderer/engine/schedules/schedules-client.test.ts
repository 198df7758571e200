import { expect, it } from 'vitest'
import { toScheduleError } from './schedules-client.ts'

it.each([
  [{ error: { data: 'Detail', message: 'General' } }, 'Detail'],
  [{ data: { reason: 'x' }, message: 'General' }, 'General'],
  [{ data: '', message: 'General' }, 'Fallback'],
  [undefined, 'Fallback'],
])('shows the engine\'s error %j as "%s"', (failure, text) => {
  expect(toScheduleError(failure, 'Fallback').message).toBe(text)
})
