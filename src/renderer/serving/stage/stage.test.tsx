import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { createIntl, RawIntlProvider } from 'react-intl'
import { expect, it } from 'vitest'
import type { PromptReadCache } from '../../../shared/engine-status/engine-readings.ts'
import type { EngineRequest } from '../../../shared/engine-status/engine-stats.ts'
import { EngineProgress } from './engine-progress.tsx'
import { type EngineFigure, engineFigureText, pillFigureText } from './figure-texts.ts'
import { engineModeText } from './mode-texts.ts'
import { PromptReadText } from './prompt-read.tsx'
import { prefillRowSummary } from './prompt-reading.ts'
import { engineStageText } from './stage-texts.ts'

const intl = createIntl({ locale: 'en', defaultLocale: 'en' })
const drawn = (node: ReactNode) => renderToStaticMarkup(<RawIntlProvider value={intl}>{node}</RawIntlProvider>)

const hold = { node: 'M2', cause: 'pressure', pressure: 'critical', availableGb: 3.25, neededGb: 8 }

it.each([
  ['that the engine switches to another model', { stage: 'swapping' }, 'Swapping'],
  ['the name of the node that the engine switches to', { stage: 'swapping', swapTo: 'Studio' }, 'Swapping to Studio'],
  [
    'that high memory pressure holds up the engine',
    { stage: 'held', hold },
    'Held · M2 memory pressure critical (3.3 GB available)',
  ],
  [
    'that too little free memory holds up the engine',
    { stage: 'held', hold: { ...hold, cause: 'floor' } },
    'Held · M2 3.3 GB available (needs 8.0)',
  ],
] as const)('shows %s', (_, engine, text) => expect(engineStageText(intl, engine)).toBe(text))

const hosting = { mode: 'hosting', rank: 1, requester: 'Studio', modelId: 'org/m', backend: 'ring' } as const

it.each<[string, Parameters<typeof engineModeText>[1], string]>([
  [
    'across how many Macs a model is split, and over which connection',
    { mode: 'distributed', nodeNames: ['a', 'b'], backend: 'jaccl' },
    'Split across 2 Macs · over Thunderbolt',
  ],
  [
    'no connection for a split model if the connection is unknown',
    { mode: 'distributed', nodeNames: ['a'], backend: null },
    'Split across 1 Mac',
  ],
  ['in which Mac’s split model this Mac takes part', hosting, "Rank 1 of Studio's split · m · over the network"],
  [
    'that this Mac takes part in a split model even if the other Mac has no name',
    { ...hosting, requester: '' },
    "Rank 1 of another Mac's split · m",
  ],
  [
    'which layers this Mac runs for another Mac',
    { ...hosting, requester: '', layers: { first: 0, last: 9 } },
    'Serving layers 0–9 for another Mac · m',
  ],
])('shows %s', (_, mode, text) => expect(engineModeText(intl, mode)).toBe(text))

it.each<[string, EngineFigure, string]>([
  [
    'the median writing speed of the last runs',
    { kind: 'writingMedian', median: 120.4, runs: 3 },
    '120 tok/s writing, median of 3 runs',
  ],
  [
    'a dash if the size of a prompt is unknown',
    { kind: 'prompt', tokens: null, elapsedS: 4 },
    '— prompt tokens, reading for 4s',
  ],
  [
    'how many stopped requests are still finishing',
    { kind: 'leaving', rows: 2, sinceStopS: null },
    '2 stopped requests still leaving the engine',
  ],
  [
    'how long ago a request was stopped that is still finishing',
    { kind: 'leaving', rows: 1, sinceStopS: 0 },
    '1 stopped request still leaving the engine · stopped 0s ago',
  ],
])('shows %s', (_, figure, text) => expect(Object.values(engineFigureText(intl, figure)).join(' ')).toBe(text))

it('shows how fast a prompt is being read, or else its size, and nothing while idle', () => {
  const hero = { kind: 'prompt', tokens: 12_300, elapsedS: 4 } as const
  expect(pillFigureText(intl, { hero, second: { kind: 'reading', tps: 400 }, busy: true })).toBe('400 tok/s')
  expect(pillFigureText(intl, { hero, second: null, busy: true })).toBe('12.3K · 4s')
  expect(pillFigureText(intl, { hero, second: null, busy: false })).toBeNull()
})

it('excludes cached tokens from the remaining reading time', () => {
  const request = {
    status: 'running',
    phase: 'prefill',
    promptTokens: 1000,
    cachedTokens: 600,
    prefilledTokens: 0,
    promptTps: 100,
  }
  expect(prefillRowSummary(request as EngineRequest)).toMatchObject({ leftS: 4, elapsedS: 0 })
  expect(prefillRowSummary({ ...request, phase: 'generation' } as EngineRequest)).toBeNull()
})

const cache: PromptReadCache = { total: 1000, cached: 600, fresh: 400, freshDone: 396, evicted: null }

it.each([
  [
    'never rounds the progress of an unfinished prompt up to 100 %',
    { done: 996, total: 1000, unit: 'tokens' },
    /aria-valuenow="99" aria-valuetext="600 from cache, 396 of 400 new read"/,
  ],
  ['shows no progress bar for an empty prompt', { done: 0, total: 0, unit: 'tokens' }, /^$/],
  [
    'shows a full progress bar if more bytes were loaded than expected',
    { done: 9, total: 4, unit: 'bytes' },
    /aria-valuenow="100"/,
  ],
  [
    'shows an empty progress bar if the expected number of bytes is 0',
    { done: 9, total: 0, unit: 'bytes' },
    /aria-valuenow="0"/,
  ],
  ['shows a progress bar without a value if the progress is unknown', 'indeterminate', /data-measured="false"/],
] as const)('%s', (_, progress, markup) =>
  expect(drawn(<EngineProgress engine={{ progress, readCache: cache }} label="Progress" />)).toMatch(markup),
)

it('shows how much of a prompt was cached, and how much was evicted', () => {
  const evicted = { tokens: 2000, whileKeeping: null, rows: null, width: null, agoS: null }
  expect(drawn(<PromptReadText cache={{ ...cache, evicted }} short />).replace(/<[^>]*>/g, '')).toBe(
    '600 from cache · 400 new — reading the new part · 2K of it was pushed out of memory',
  )
})
