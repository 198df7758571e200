import { afterEach, expect, it, vi } from 'vitest'
import { registerLinkSchemes } from './deep-links.ts'

const app = vi.hoisted(() => ({ setAsDefaultProtocolClient: vi.fn(), getAppPath: () => '/vesk' }))
vi.mock('electron', () => ({ app }))
vi.mock('../log/main-log', () => ({ mainLog: {} }))
vi.mock('../windows/chat-window', () => ({}))
afterEach(() => vi.unstubAllEnvs())

it('leaves the links to another Vesk when it is told to, and else takes them with its own arguments', () => {
  vi.stubEnv('MARLO_NO_LINK_SCHEMES', '1')
  registerLinkSchemes()
  expect(app.setAsDefaultProtocolClient).not.toHaveBeenCalled()
  vi.stubEnv('MARLO_NO_LINK_SCHEMES', '')
  registerLinkSchemes()
  expect(app.setAsDefaultProtocolClient).toHaveBeenCalledWith('marlo', process.execPath, ['/vesk'])
})
