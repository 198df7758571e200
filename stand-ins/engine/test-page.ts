import { vi } from 'vitest'
import { WebSocket } from 'ws'

/** For a test of the pages that draws nothing: as much of a window as the engine's client needs to reach an address. */
export function stubPage(urlOfEngine: () => string) {
  const page = Object.assign(new EventTarget(), {
    desktopBridge: { getAcpUrl: async () => urlOfEngine(), platform: 'linux', on: () => {} },
    appConfig: { get: () => undefined },
  })
  vi.stubGlobal('window', page)
  vi.stubGlobal('WebSocket', WebSocket)
}
