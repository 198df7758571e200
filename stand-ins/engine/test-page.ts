import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { startTestEngine, type TestEngine } from './test-engine.ts'

/** For a test of the pages that draws nothing: an engine, and as much of a window as its client needs to reach it. */
export async function startEngineForPage(): Promise<TestEngine> {
  const engine = await startTestEngine()
  const page = Object.assign(new EventTarget(), {
    desktopBridge: { getAcpUrl: async () => engine.url, platform: 'linux', on: () => {} },
    appConfig: { get: () => undefined },
  })
  vi.stubGlobal('window', page)
  vi.stubGlobal('WebSocket', WebSocket)
  return engine
}
