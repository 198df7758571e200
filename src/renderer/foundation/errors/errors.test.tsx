// @vitest-environment happy-dom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { IntlProvider } from 'react-intl'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ErrorBoundary } from './error-boundary.tsx'
import { errorSummary, stackSummary } from './error-summary.ts'
import { installErrorHandlers } from './report-error.ts'

const logInfo = vi.fn()
const reloadApp = vi.fn()
let version = '4.2'

beforeEach(() => {
  Object.assign(window, {
    desktopBridge: { logInfo, reloadApp, reactFailed() {}, getVersion: () => version },
    appConfig: { get: () => undefined },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  logInfo.mockClear()
})

function Broken({ error }: { error: unknown }): never {
  throw error
}

const show = (error: unknown) =>
  render(
    <IntlProvider locale="en">
      <ErrorBoundary>
        <Broken error={error} />
      </ErrorBoundary>
    </IntlProvider>,
  )

it.each([
  [
    'the details from the engine',
    { data: 'The engine ran out of memory.', message: 'Internal error' },
    'The engine ran out of memory.',
  ],
  ['the message of the error', new Error('No such chat'), 'No such chat'],
  ['"Unknown error" if the error is empty', null, 'Unknown error'],
])('explains why a page failed to render: %s', async (_, error, text) => {
  show(error)
  expect(screen.getByText(text)).toBeTruthy()
  expect(screen.getByText(/Vesk 4\.2/)).toBeTruthy()
  expect(logInfo).toHaveBeenCalledWith(expect.stringMatching(/^\[ERROR\] .*\n\s+at Broken/s))
  await userEvent.click(screen.getByRole('button', { name: 'Reload' }))
  expect(reloadApp).toHaveBeenCalled()
})

it('shows the error page without a version if the version is unknown', () => {
  version = ''
  show(new Error(''))
  expect(screen.getByText("I hit an error I couldn't recover from. Reload to carry on.")).toBeTruthy()
})

it('logs uncaught errors and rejected promises, up to 10,000 characters each', () => {
  installErrorHandlers()
  const reason = Object.assign(new TypeError('broken'), { stack: `TypeError: broken\n${'x'.repeat(20_000)}` })
  window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason }))
  const place = { message: 'x is not a function', filename: 'file:///a/index.js', lineno: 3, colno: 9 }
  window.dispatchEvent(Object.assign(new Event('error'), place))
  const [rejection, error] = logInfo.mock.calls.flat()
  expect(rejection).toMatch(/^\[UNHANDLED REJECTION\] TypeError: broken\nTypeError: broken\nx+$/)
  expect(rejection).toHaveLength(10_000)
  expect(error).toBe('[GLOBAL ERROR] x is not a function at file:///a/index.js:3:9')
})

it.each([
  ['an error by its type and first line', errorSummary(new RangeError('first\nsecond')), 'RangeError: first'],
  ['a long text by its first 200 characters', errorSummary('x'.repeat(300)), 'x'.repeat(200)],
  [
    'a stack trace by the names of its functions',
    stackSummary(Object.assign(new Error(''), { stack: 'Error\n at a.b (f.js:1)\n at <anonymous>\n at c_$1 (f.js)' })),
    'a.b > c_$1',
  ],
  ['a stack trace only if the error has one', stackSummary('text'), undefined],
])('summarizes %s', (_, text, expected) => expect(text).toBe(expected))
