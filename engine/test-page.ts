import { vi } from 'vitest'
import { WebSocket } from 'ws'

/**
 * Stubs the parts of a window that the engine's client needs to connect. For tests of page code that doesn't render
 * anything.
 */
export function stubPage(urlOfEngine: () => string) {
  const page = Object.assign(new EventTarget(), {
    desktopBridge: { getAcpUrl: async () => urlOfEngine(), platform: 'linux', on: () => {} },
    appConfig: { get: () => undefined },
  })
  vi.stubGlobal('window', page)
  vi.stubGlobal('WebSocket', WebSocket)
}
