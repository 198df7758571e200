import { expect, it, vi } from 'vitest'
import { listScheduleSessions, listSchedules, pauseSchedule, toScheduleError } from './schedules-client.ts'

const marlo = vi.hoisted(() => ({
  schedulesList_unstable: vi.fn(() => new Promise(() => {})),
  schedulesSessionsList_unstable: vi.fn(() => new Promise(() => {})),
  schedulesPause_unstable: vi.fn(),
}))
vi.mock('../connection/engine-connection.ts', () => ({ getEngineClient: async () => ({ marlo }) }))

it('shares equal reads until a change has succeeded', async () => {
  const read = () => [listSchedules(), listScheduleSessions('a', 20), listScheduleSessions('a', 10)]
  const asked = () =>
    [marlo.schedulesList_unstable, marlo.schedulesSessionsList_unstable].map((m) => m.mock.calls.length)
  read()
  marlo.schedulesPause_unstable.mockRejectedValueOnce({ message: 'No such job' })
  await expect(pauseSchedule('a')).rejects.toThrow('No such job')
  read()
  await pauseSchedule('a')
  expect(asked()).toEqual([1, 2])
  read()
  await vi.waitFor(() => expect(asked()).toEqual([2, 4]))
})

it.each([
  [{ error: { data: 'Detail', message: 'General' } }, 'Detail'],
  [{ data: { reason: 'x' }, message: 'General' }, 'General'],
  [{ data: '', message: 'General' }, 'Fallback'],
  [undefined, 'Fallback'],
])('tells the failure %j', (failure, text) => {
  expect(toScheduleError(failure, 'Fallback').message).toBe(text)
})
