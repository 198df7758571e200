import { expect, it, vi } from 'vitest'

vi.mock('../windows/chat-window', () => ({}))
const { cascadedBounds } = await import('./cascade-windows')

const area = { x: 100, y: 25, width: 1000, height: 800 }

it.each([
  ['the first stays', { x: 200, y: 100, width: 400, height: 300 }, 0, [200, 100]],
  ['the third moves twice as far as the second', { x: 200, y: 100, width: 400, height: 300 }, 2, [260, 160]],
  ['none leaves at the right and below', { x: 690, y: 500, width: 400, height: 300 }, 3, [700, 525]],
  ['none stays outside', { x: -500, y: 2000, width: 400, height: 300 }, 1, [100, 525]],
  ['one larger than the display shows its top left corner', { x: 150, y: 60, width: 2000, height: 900 }, 1, [100, 25]],
])('%s', (_name, bounds, number, [x, y]) => {
  expect(cascadedBounds(bounds, number, area)).toEqual({ ...bounds, x, y })
})
