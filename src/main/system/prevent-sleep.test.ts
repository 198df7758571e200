import { expect, it } from 'vitest'
import { PowerSaveBlock } from './prevent-sleep.ts'

function system(starts = true) {
  const running = new Set<number>()
  let last = 0
  return {
    running,
    start: () => {
      last++
      if (starts) running.add(last)
      return last
    },
    stop: (id: number) => running.delete(id),
    isStarted: (id: number) => running.has(id),
  }
}

it('keeps the computer awake with a single request to the system', () => {
  const blockers = system()
  const block = new PowerSaveBlock(blockers)
  expect(block.apply(false)).toEqual({ enabled: false, holding: false, error: null })
  block.apply(true)
  expect(block.apply(true)).toEqual({ enabled: true, holding: true, error: null })
  expect(blockers.running.size).toBe(1)
  blockers.running.clear()
  expect(block.state(true)).toMatchObject({ holding: false, error: 'no power save blocker is running' })
  expect(block.apply(true).holding).toBe(true)
  expect(block.apply(false)).toEqual({ enabled: false, holding: false, error: null })
  expect(blockers.running.size).toBe(0)
})

it('reports why the computer can’t be kept awake, or can’t be allowed to sleep again', () => {
  expect(new PowerSaveBlock(system(false)).apply(true)).toEqual({
    enabled: true,
    holding: false,
    error: 'the system did not start power save blocker 1',
  })
  const stuck = new PowerSaveBlock({
    ...system(),
    stop() {
      throw new Error('busy')
    },
  })
  stuck.apply(true)
  expect(stuck.apply(false)).toEqual({
    enabled: false,
    holding: true,
    error: 'could not release power save blocker 1: busy',
  })
})
