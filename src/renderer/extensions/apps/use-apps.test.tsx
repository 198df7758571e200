// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { fireAppEvent } from '../../engine-client/app-event.ts'
import { useApps } from './use-apps.ts'

vi.mock('../../engine-client/connection/engine-connection.ts', () => ({
  onConnectionOpened: () => () => {},
  onConnectionClosed: () => () => {},
}))
const apps: Record<string, string[]> = { '': ['tally'], s1: ['tally', 'clock'] }
vi.mock('../../engine-client/tools/session-tools.ts', () => ({
  listApps: async (sessionId = '') =>
    apps[sessionId]!.map((name) => ({ name, uri: `ui://apps/${name}`, mcpServers: ['apps'] })),
}))

it('shows the apps that a session reports, and then also an imported app', async () => {
  const { result } = renderHook(useApps)
  const names = () => result.current.apps?.map(({ name }) => name)
  await act(async () => {})
  expect(names()).toEqual(['tally'])
  await act(async () => fireAppEvent('platform-event', { extension: 'apps', sessionId: 's1' }))
  expect(names()).toEqual(['tally', 'clock'])
  apps['']!.push('clock', 'brought')
  await act(() => result.current.showImported())
  expect(names()).toEqual(['tally', 'clock', 'brought'])
})
