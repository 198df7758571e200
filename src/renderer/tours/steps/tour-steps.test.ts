import { expect, test } from 'vitest'
import { settingRefusal } from '../../../shared/settings-rules.ts'
import { tourCatalog } from '../../../shared/tour-catalog.ts'
import { filterTourSteps } from './choose-steps.ts'
import { tourSteps } from './tour-steps.ts'

/** The settings list every tour without loading the steps. */
test.each(tourCatalog)('the tour "%s" has steps, and each can be stored as the place to go on from', (tour) => {
  const steps = tourSteps(tour)
  expect(steps).not.toEqual([])
  expect(new Set(steps.map(({ id }) => id)).size).toBe(steps.length)
  for (const { id } of steps)
    expect(settingRefusal('veskTours', { version: 2, tours: { [tour]: { status: 'open', step: id } } })).toBeUndefined()
})

test('without the Import tab, the tour of the settings does not speak of it', () => {
  const shown = filterTourSteps((anchor) => anchor !== 'testid:settings-import-tab', tourSteps('settings'))
  expect(shown.map(({ id }) => id)).toEqual(['intro', 'tabs', 'tab-chat', 'tab-auth', 'tours'])
})
