// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { engine, pass, setStage } from '../../../serving/macs/scripted-engine.fixture.ts'
import { useResourceSettings } from './use-resource-settings.ts'

vi.mock(
  '../../../engine-client/connection/engine-connection.ts',
  () => import('../../../serving/macs/scripted-engine.fixture.ts'),
)
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const reportOf = (planLine: string) => ({ planLine, fields: [{ key: 'kill_free', value: 5 }] })

test.each([
  ['is saved', () => reportOf('written'), 'written'],
  ['fails', () => Promise.reject(new Error('No.')), 'read'],
])('shows the current limits if a change %s while older limits are still being read', async (_how, set, planLine) => {
  setStage()
  const { result } = renderHook(() => useResourceSettings('Limits'))
  await act(() => pass())
  const reads = engine.hold('get')
  engine.answers.set = set
  act(() => result.current.setJob({ locking: true }))
  act(() => void result.current.write('kill_free', 6))
  await act(() => pass())
  reads[0]!.resolve(reportOf('read'))
  await act(() => pass())
  expect(result.current.report?.planLine).toBe(planLine)
})

test('shows an error if the engine doesn’t report its limits', async () => {
  setStage()
  engine.answers.get = () => ({})
  const { result } = renderHook(() => useResourceSettings('Limits'))
  await act(() => pass())
  expect(result.current).toMatchObject({ report: undefined, readError: 'The engine didn’t report its limits.' })
})
