import { expect, test } from 'vitest'
import { createNavigationState, fitNavigationToWidth, setNavigationPeek } from './navigation-state.ts'

/**
 * Returns whether the sidebar is expanded after all steps. A step is a window width, the user's choice, or the start or
 * end of a peek.
 */
function after(steps: (number | boolean | 'look' | 'end')[]) {
  let [state, width] = [fitNavigationToWidth(createNavigationState(true), steps[0] as number), steps[0] as number]
  for (const step of steps.slice(1)) {
    if (typeof step === 'number') [state, width] = [fitNavigationToWidth(state, step, width), step]
    else state = typeof step === 'boolean' ? createNavigationState(step) : setNavigationPeek(state, step === 'look')
  }
  return state.isExpanded
}

test.each([
  ['shows the sidebar in a wide window', [800], true],
  ['hides the sidebar in a narrow window', [650], false],
  ['shows the sidebar when a narrow window becomes wide', [650, 800], true],
  ['keeps the sidebar hidden after resizing if the user hid it', [800, false, 650, 800], false],
  ['shows the sidebar in a narrow window if the user opens it', [650, true], true],
  ['shows the sidebar in a narrow window while a guided tour needs it', [650, 'look'], true],
  ['hides the sidebar in a narrow window after a guided tour', [650, 'look', 'end'], false],
  ['shows the sidebar if a narrow window becomes wide after a guided tour', [650, 'look', 'end', 800], true],
  ["keeps the user's choice to hide the sidebar after a guided tour", [800, false, 'look', 650, 'end', 800], false],
  ['keeps the sidebar open after a guided tour in a wide window', [800, 'look', 'end'], true],
  ['keeps the sidebar open after a guided tour if the user opened it meanwhile', [650, 'look', true, 'end'], true],
] as const)('%s', (_, steps, isShown) => expect(after([...steps])).toBe(isShown))
