import { expect, test } from 'vitest'
import { boundsWithin } from './window-bounds'

const main = { x: 0, y: 25, width: 1440, height: 875 }
const left = { x: -1920, y: 0, width: 1920, height: 1080 }
const at = (x: number, y: number) => ({ x, y, width: 900, height: 700 })
const size = { width: 900, height: 700 }

test.each([
  ['is used again', at(100, 100), [main], at(100, 100)],
  ['may lie on a second display', at(-1500, 10), [main, left], at(-1500, 10)],
  ['is left when its display is gone', at(-1500, 10), [main], size],
  ['is left when the title bar would be out of reach', at(100, 890), [main], size],
  ['is left when only an edge would show', at(1400, 100), [main], size],
  ['is not known at first', undefined, [main], { width: 940, height: 800 }],
])('the last place of a window %s', (_case, kept, areas, expected) => {
  expect(boundsWithin(kept, areas)).toEqual(expected)
})
