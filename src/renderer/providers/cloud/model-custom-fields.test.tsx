// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { createIntl, IntlProvider } from 'react-intl'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ModelCustomFields } from './model-custom-fields.tsx'
import { saveAndReadModelFields } from './use-model-fields.ts'

const field = { id: 'temperature', label: 'Temperature', description: '', kind: { type: 'number', min: 0, max: 2 } }
const marlo = {
  providersModelFieldsList_unstable: vi.fn(),
  providersModelFieldsSave_unstable: vi.fn(),
}
vi.mock('../../engine-client/connection/engine-connection.ts', () => ({
  onConnectionOpened: () => {},
  onConnectionClosed: () => {},
  getEngineClient: async () => ({ marlo }),
}))
vi.mock('../../foundation/toast/toast.ts', () => ({ toastError: vi.fn() }))

beforeEach(() => {
  vi.useFakeTimers()
  marlo.providersModelFieldsList_unstable.mockImplementation(async ({ modelId }: { modelId: string }) => ({
    fields: [field],
    source: 'provider_metadata',
    values: { effort: `of ${modelId}` },
  }))
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const settled = (modelId: string) =>
  saveAndReadModelFields('acme', modelId, createIntl({ locale: 'en', onError: () => {} })).catch(String)
const show = (modelId: string) => (
  <IntlProvider locale="en" onError={() => {}}>
    <ModelCustomFields providerId="acme" modelId={modelId} />
  </IntlProvider>
)
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const type = (text: string) => {
  const input = screen.getByTestId('model-field-temperature')
  fireEvent.change(input, { target: { value: text } })
  fireEvent.blur(input)
}

test("reads the settings of the chosen model, or says why they can't be read", async () => {
  const { rerender } = render(show('one'))
  await pass(1000)
  expect(await settled('one')).toEqual({ effort: 'of one' })
  rerender(show('two'))
  expect(await settled('two')).toEqual({ effort: 'of two' })
  marlo.providersModelFieldsList_unstable.mockRejectedValue(new Error('Not now.'))
  expect(await settled('three')).toBe('Error: This model’s settings could not be read: Not now.')
})

test("saves typed settings before the model is used, or says why they can't be saved", async () => {
  render(show('one'))
  await pass(1000)
  let save = (_end: unknown) => {}
  marlo.providersModelFieldsSave_unstable.mockReturnValueOnce(new Promise((resolve) => (save = resolve)))
  type('0.2')
  const waiting = settled('one')
  await pass(1000)
  await act(async () => save({ values: { temperature: 0.2 } }))
  expect(await waiting).toEqual({ temperature: 0.2 })

  const refusal = new Error('The disk is full.')
  marlo.providersModelFieldsSave_unstable.mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal)
  type('0.9')
  await pass(0)
  expect(screen.getAllByRole('alert').map(({ textContent }) => textContent)).toEqual(['Not saved: The disk is full.'])
  expect(await act(() => settled('one'))).toBe('Error: This model’s settings could not be saved: The disk is full.')
  marlo.providersModelFieldsSave_unstable.mockResolvedValueOnce({ values: { temperature: 0.9 } })
  expect(await act(() => settled('one'))).toEqual({ temperature: 0.9 })

  type('warm')
  await pass(0)
  expect(await settled('one')).toBe('Error: Temperature: Enter a number.')
  cleanup()
  expect(await settled('one')).toEqual({ effort: 'of one' })
})
