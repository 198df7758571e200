import { defineConfig } from '@playwright/test'

const { CI, VESK_ELECTRON, VESK_JOURNEYS = '' } = process.env
const results = `test-results/${VESK_ELECTRON ? 'electron' : 'journeys'}`

export default defineConfig({
  testDir: 'tests',
  outputDir: results,
  // The words given to `npm test`: a journey has one of them in its title or its file's name.
  grep: new RegExp(VESK_JOURNEYS, 'i'),
  fullyParallel: true,
  // Side by side on one desktop, two applications would take the focus from each other.
  workers: VESK_ELECTRON ? 1 : CI ? 4 : '50%',
  // A shared machine can be ten times slower than a free one; a journey that hangs still ends.
  timeout: 240_000,
  expect: { timeout: 30_000 },
  retries: 0,
  reporter: [['list'], ['json', { outputFile: `${results}.json` }]],
})
