import { expect, test } from 'vitest'
import { chromeClearance } from './floating-chrome.ts'
import { chosen, fitted, peeked } from './navigation-state.ts'

const box = (left: number, right: number, top: number, bottom: number) => ({ left, right, top, bottom })
const left = { side: 'left' as const, box: box(0, 120, 0, 40) }

test.each([
  [box(80, 800, 10, 50), [left], { left: 40, right: 0 }],
  [box(80, 800, 40, 90), [left], { left: 0, right: 0 }],
  [box(80, 800, 10, 50), [{ side: 'right' as const, box: box(700, 780, 0, 40) }], { left: 0, right: 100 }],
  [box(80, 800, 10, 50), [{ side: 'left' as const, box: box(90, 90, 0, 40) }], { left: 0, right: 0 }],
  [box(0, 800, 0, 50), [left, { side: 'left' as const, box: box(0, 60, 0, 40) }], { left: 120, right: 0 }],
])('beside %j', (client, chromes, clearance) => expect(chromeClearance(client, chromes)).toEqual(clearance))

/** The frame after each step: a window width, the person's choice, or a look at it. */
function after(steps: (number | boolean | 'look' | 'end')[]) {
  let [state, width] = [fitted(chosen(true), steps[0] as number), steps[0] as number]
  for (const step of steps.slice(1)) {
    if (typeof step === 'number') [state, width] = [fitted(state, step, width), step]
    else state = typeof step === 'boolean' ? chosen(step) : peeked(state, step === 'look')
  }
  return state.isExpanded
}

test.each([
  [[800], true],
  [[650], false],
  [[650, 800], true],
  [[800, false, 650, 800], false],
  [[650, true], true],
  [[650, 'look'], true],
  [[650, 'look', 'end'], false],
  [[650, 'look', 'end', 800], true],
  [[800, false, 'look', 650, 'end', 800], false],
  [[800, 'look', 'end'], true],
  [[650, 'look', true, 'end'], true],
] as const)('the sidebar after %j is shown: %s', (steps, isShown) => expect(after([...steps])).toBe(isShown))
