import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import type { GuardedAction } from '../../shared/channels.ts'

vi.mock('electron', () => {
  class MenuItem {
    visible = true
    enabled = true
    constructor(options: object) {
      Object.assign(this, options)
    }
  }
  return { app: { getPath: () => '', quit() {} }, BrowserWindow: {}, MenuItem, net: {}, ipcMain: new EventEmitter() }
})
const { findShortcutRefusal, guardClosingMenuItems } = await import('./shortcut-guard.ts')

const quiet = { benchmarkRunning: false, onBenchmarkView: false, sessionRunLive: false, windowHoldsLiveRun: false }
const benchmark = { ...quiet, benchmarkRunning: true }
const run = { ...quiet, sessionRunLive: true }
const every: GuardedAction[] = ['close', 'quit', 'navigate', 'reload', 'spawn']

it.each([
  [
    'allows all shortcuts if nothing is running',
    { ...quiet, onBenchmarkView: true, windowHoldsLiveRun: true },
    [],
    null,
  ],
  ['blocks quitting and new windows while a benchmark runs on another page', benchmark, ['quit', 'spawn'], 'benchmark'],
  [
    'blocks all shortcuts that would leave the page of a running benchmark',
    { ...benchmark, onBenchmarkView: true },
    every,
    'benchmark',
  ],
  [
    'blocks quitting and new windows while a chat works in another window',
    { ...run, onBenchmarkView: true },
    ['quit', 'spawn'],
    'session-run',
  ],
  [
    'blocks closing a window whose chat is working',
    { ...run, windowHoldsLiveRun: true },
    ['close', 'quit', 'spawn'],
    'session-run',
  ],
] as const)('%s', (_name, situation, refused, reason) => {
  expect(every.filter((action) => findShortcutRefusal(action, situation))).toEqual(refused)
  if (refused[0]) expect(findShortcutRefusal(refused[0], situation)).toBe(reason)
})

it('checks for running work before a menu item closes a window or quits', () => {
  const menu = (items: object[]) => ({
    items: items.map((item): object => ({ visible: true, ...item })),
    insert(place: number, item: object) {
      this.items.splice(place, 0, item)
    },
  })
  const file = menu([
    { label: 'New' },
    { label: 'Close', role: 'close' },
    { label: 'Exit', role: 'quit', accelerator: 'F4' },
    { label: 'Reload', role: 'reload', visible: false },
  ])
  guardClosingMenuItems(menu([{ label: 'File', submenu: file }]) as never)
  expect(file.items).toMatchObject([
    { label: 'New' },
    { label: 'Close', accelerator: 'CmdOrCtrl+W', visible: true },
    { role: 'close', visible: false, enabled: false, registerAccelerator: false },
    { label: 'Exit', accelerator: 'F4', visible: true },
    { role: 'quit', visible: false, enabled: false, registerAccelerator: false },
    { label: 'Reload', role: 'reload' },
  ])
})
