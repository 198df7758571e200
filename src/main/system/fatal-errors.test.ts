import { expect, it, vi } from 'vitest'
import { reportFatalError } from './fatal-errors.ts'

function window(send: (...values: unknown[]) => void, destroyed = false) {
  return { isDestroyed: () => destroyed, webContents: { isDestroyed: () => false, send } } as never
}

it('reports an error to every open window, even if one window can’t receive it', () => {
  const heard = vi.fn()
  const logError = vi.fn()
  const broken = () => {
    throw new Error('gone')
  }
  const windows = () => [window(broken), window(heard, true), window(heard)]
  reportFatalError('uncaughtException', new Error(''), { windows, logError, formatErrorDetail: String })
  expect(heard.mock.calls).toEqual([['fatal-error', 'An unexpected error occurred']])
  expect(logError.mock.calls.map(([line]) => line)).toEqual([
    '[main] uncaughtException: An unexpected error occurred',
    '[main] could not show the error in a window',
  ])
  reportFatalError('unhandledRejection', 'no disk', { windows: broken, logError: broken, formatErrorDetail: String })
})
