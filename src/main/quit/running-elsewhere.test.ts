import { EventEmitter } from 'node:events'
import { beforeEach, expect, it, vi } from 'vitest'

interface FakeWindow {
  id: number
  engine: string | null
  webContents: EventEmitter & { id: number; send(channel: string, ...values: unknown[]): void }
}

const world = vi.hoisted(() => ({
  windows: [] as FakeWindow[],
  reports: new Map<number, { runningRows: object[] }>(),
  survivors: new Set<number>(),
  ipcMain: null as unknown as EventEmitter,
}))
vi.mock('electron', async () => {
  const { EventEmitter } = await import('node:events')
  world.ipcMain = new EventEmitter()
  return {
    ipcMain: world.ipcMain,
    BrowserWindow: {
      getAllWindows: () => world.windows,
      fromWebContents: (page: unknown) => world.windows.find(({ webContents }) => webContents === page),
    },
  }
})
vi.mock('../log/main-log', () => ({ mainLog: { warn: vi.fn() } }))
vi.mock('../glance/session-reports', () => ({ sessionReports: { byPage: () => world.reports } }))
vi.mock('../backend/backends', () => ({
  backends: { get: (id: number) => world.windows.find((window) => window.id === id)?.engine ?? null },
  canRunsOutliveWindow: ({ id }: FakeWindow) => world.survivors.has(id),
}))
const { broadcastRunningElsewhere, registerTurnChannels } = await import('./running-elsewhere.ts')
const { indexPage } = await import('../index-page.ts')
registerTurnChannels()

const received = new Map<number, unknown[][]>()

function openWindow(id: number, engine: string | null): FakeWindow {
  const page = Object.assign(new EventEmitter(), {
    id: id * 10,
    isDestroyed: () => false,
    send: (...message: unknown[]) => void received.set(id, [...(received.get(id) ?? []), message]),
  })
  const actions = { isMinimized: () => false, isVisible: () => true, focus: vi.fn() }
  const window = { id, engine, webContents: page, isDestroyed: () => false, ...actions }
  world.windows.push(window)
  return window
}

const row = (sessionId: string, minute: number) => ({
  sessionId,
  sessionName: sessionId,
  workingDir: '/',
  startedAt: `2026-01-05T10:0${minute}:00Z`,
})
const from = ({ webContents }: FakeWindow, channel: string, value: unknown) =>
  world.ipcMain.emit(channel, { sender: webContents, senderFrame: { url: indexPage, parent: null } }, value)
const newsOf = ({ id }: FakeWindow) => {
  const news = received.get(id) ?? []
  received.delete(id)
  return news
}

beforeEach(() => {
  world.windows.length = 0
  world.reports.clear()
  received.clear()
})

it('tells each window which chats run in other windows, and whether they can be stopped', () => {
  const [one, two, three, other] = [
    openWindow(1, 'own'),
    openWindow(2, 'own'),
    openWindow(3, 'own'),
    openWindow(4, 'far'),
  ]
  world.reports.set(20, { runningRows: [row('shared', 3), row('late', 5)] })
  const questions = [{ text: 'Delete the build folder', toolCallId: 'call' }]
  world.reports.set(30, { runningRows: [{ ...row('shared', 1), questions }] })
  world.reports.set(40, { runningRows: [row('foreign', 0)] })
  world.survivors.add(3)
  from(two, 'turns-in-flight', [{ sessionId: 'late', sessionName: null, workingDir: '/', startedAt: '' }])

  const late = { ...row('late', 5), window: 20 }
  const shared = { ...row('shared', 1), window: null, questions }
  expect(newsOf(one)).toEqual([['session-running-elsewhere', [shared, late]]])
  expect(newsOf(two)).toEqual([['session-running-elsewhere', [shared]]])
  expect(newsOf(three)).toEqual([
    [
      'session-running-elsewhere',
      [
        { ...row('shared', 3), window: null },
        { ...late, window: null },
      ],
    ],
  ])
  expect(newsOf(other)).toEqual([['session-running-elsewhere', []]])

  broadcastRunningElsewhere(10)
  expect([newsOf(one).length, newsOf(two).length]).toEqual([1, 0])

  from(two, 'turns-in-flight', [{ sessionId: 7 }])
  from(one, 'stop-turn-elsewhere', 'late')
  from(one, 'show-turn-window', 'late')
  expect(newsOf(two)).toEqual([
    ['stop-turn-for-another-window', 'late'],
    ['set-view', 'pair', 'late'],
  ])
  from(two, 'stop-turn-elsewhere', 'late')
  expect(newsOf(two)).toEqual([])
})

it('tells other windows about a running chat even if its own window hasn’t reported details yet', () => {
  const [one, two] = [openWindow(5, 'own'), openWindow(6, 'own')]
  from(two, 'turns-in-flight', [{ ...row('new', 1), sessionName: null }])
  const rows = [{ ...row('new', 1), sessionName: '', window: 60 }]
  expect(newsOf(one)).toEqual([['session-running-elsewhere', rows]])
  expect(newsOf(two)).toEqual([['session-running-elsewhere', []]])

  // A crash ends the page's turns, whether or not the page is reloaded.
  two.webContents.emit('render-process-gone')
  expect(newsOf(one)).toEqual([['session-running-elsewhere', []]])
})
