import { expect, it } from 'vitest'
import { scheduleNameOf } from './schedule-name.ts'

it.each([
  ['Daily  Report (v2)!', 'daily-report-v2-'],
  ['Café -- menu', 'caf-menu'],
  ['每日报告', 'recipe'],
])('proposes a name for %s', (title, name) => {
  expect(scheduleNameOf(title)).toBe(name)
})
