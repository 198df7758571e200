// @vitest-environment happy-dom
import { act, cleanup, render } from '@testing-library/react'
import { type ComponentType, lazy } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { createPlace, fetched, type Wrapper } from './create-place.ts'
import { Place, Within } from './place.tsx'

afterEach(cleanup)

const says = (word: string) => () => word
const Inner: Wrapper = ({ children }) => <i>{children}</i>

test('shows loaded parts of a page without waiting for slow parts', async () => {
  const place = createPlace('A place')
  const load = vi.fn(async () => ({ Second: says('second ') }))
  place.fill(
    says('first '),
    fetched(load, 'Second'),
    lazy(() => new Promise<never>(() => {})),
    fetched(() => new Promise<{ Slow: ComponentType }>(() => {}), 'Slow'),
    says('last'),
  )
  expect(load).not.toHaveBeenCalled()

  const { container } = await act(async () => render(<Place of={place} />))
  expect(container.textContent).toBe('first second last')
})

test('refuses to fill a place twice, or after it was rendered', () => {
  const filled = createPlace('Filled')
  filled.fill(says('once'))
  expect(() => filled.fill(says('twice'))).toThrow('"Filled"')
  const rendered = createPlace('Rendered')
  render(<Place of={rendered} />)
  expect(() => rendered.fill(says('late'))).toThrow('"Rendered"')
})

test('renders preloaded parts of a page completely in the first pass', async () => {
  const around = createPlace<Wrapper>('Around')
  around.fill(
    ({ children }) => <b>{children}</b>,
    fetched(async () => ({ Inner }), 'Inner'),
  )
  await around.load()
  expect(render(<Within place={around}>text</Within>).container.innerHTML).toBe('<b><i>text</i></b>')
})
