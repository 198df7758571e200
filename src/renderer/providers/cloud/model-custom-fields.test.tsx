// @vitest-environment happy-dom
import { act, cleanup, render } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { afterEach, expect, test, vi } from 'vitest'
import { ModelCustomFields } from './model-custom-fields.tsx'

const marlo = {
  providersModelFieldsList_unstable: async ({ modelId }: { modelId: string }) => ({
    fields: [],
    values: { effort: `of ${modelId}` },
  }),
}
vi.mock('../../engine/connection/engine-connection.ts', () => ({
  onConnectionOpened: () => {},
  onConnectionClosed: () => {},
  getEngineClient: async () => ({ marlo }),
}))
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('the values of one model are never told as those of the next', async () => {
  vi.useFakeTimers()
  const tell = vi.fn()
  const show = (modelId: string) => (
    <IntlProvider locale="en" onError={() => {}}>
      <ModelCustomFields providerId="acme" modelId={modelId} onValuesChange={tell} />
    </IntlProvider>
  )
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  const { rerender } = render(show('one'))
  await pass(1000)
  expect(tell).toHaveBeenLastCalledWith({ effort: 'of one' })
  rerender(show('two'))
  expect(tell).toHaveBeenLastCalledWith({})
  await pass(1000)
  expect(tell).toHaveBeenLastCalledWith({ effort: 'of two' })
})
