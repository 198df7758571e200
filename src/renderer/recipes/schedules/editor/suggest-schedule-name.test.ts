import { expect, it } from 'vitest'
import { suggestScheduleName } from './suggest-schedule-name.ts'

it.each([
  ['Daily  Report (v2)!', 'daily-report-v2-'],
  ['Café -- menu', 'caf-menu'],
  ['每日报告', 'recipe'],
])('suggests the schedule name $1 for the recipe $0', (title, name) => {
  expect(suggestScheduleName(title)).toBe(name)
})
