import { expect, test } from 'vitest'
import type { BenchmarkStarted, BenchmarkStatus } from '../../../shared/benchmark/live-run.ts'
import type { ForgeSeries } from '../../../shared/benchmark/series.ts'
import {
  currentRunOrder,
  displayedStage,
  isCancelMessage,
  type LiveRun,
  NO_RUN,
  type RunUpdate,
  updateLiveRun,
} from './live-run.ts'

const fold = (news: RunUpdate[], run: LiveRun = NO_RUN) => news.reduce(updateLiveRun, run)
const now = Date.parse('2026-12-26T12:00:00Z')

const started: RunUpdate & { kind: 'started' } = {
  kind: 'started',
  run: {
    phase: 'boot',
    workdir: '/slot',
    startedAt: '2026-12-26T11:00:00Z',
    scorerVersion: 'sb-7.2',
  } as BenchmarkStarted,
  now,
}
const status: BenchmarkStatus = {
  ...{ running: true, phase: 'build', nodes: 3, startedAt: '2026-12-26T11:00:00Z', scored: false, lastLine: null },
  workdir: '/slot',
}
const finished: RunUpdate = { kind: 'finished', end: { error: 'no verdict produced. cancelled by the model' } }

test('a status that arrives after the end does not wake the run again', () => {
  const live = fold([started])
  const asked = live.generation
  const ended = fold([finished], live)
  expect(ended).toMatchObject({ running: false, workdir: null, note: 'Benchmark did not finish.' })
  expect(fold([{ kind: 'polled', status, asked }], ended)).toBe(ended)
  expect(fold([{ kind: 'found', status, asked, now }], ended)).toBe(ended)
})

test('a status is older than the lines that came since it was asked for', () => {
  const asked = NO_RUN.generation
  const log: RunUpdate = { kind: 'log', log: { phase: 'score', stream: 'stdout', line: 'almost' }, now }
  const found = fold([log, { kind: 'found', status, asked, now }])
  expect(found).toMatchObject({ running: true, workdir: '/slot', phase: 'score', activity: { raw: 'almost\n' } })
  expect(fold([{ kind: 'found', status, asked, now }])).toMatchObject({ phase: 'build', startedAtMs: now - 3_600_000 })
})

test('a poll that finds nothing ends the live state', () => {
  const live = fold([started])
  const after = fold([{ kind: 'polled', status: { running: false }, asked: live.generation }], live)
  expect(after).toMatchObject({ running: false, sessionsEdition: live.sessionsEdition + 1 })
})

test('a run that is being started is not over because nothing runs yet', () => {
  const launched = fold([{ kind: 'launched', phase: 'boot' }])
  const nothing: RunUpdate = { kind: 'polled', status: { running: false }, asked: launched.generation }
  expect(fold([nothing], launched)).toBe(launched)
  const failed = fold([{ kind: 'run-failed', note: 'Benchmark did not finish.', details: 'no tools' }], launched)
  expect(failed).toMatchObject({ running: false, isAwaited: false })
})

test('what was said of one run is not said of the next, whichever window starts it', () => {
  const log: RunUpdate = { kind: 'log', log: { phase: 'build', stream: 'stdout', line: 'old' }, now }
  const ended = fold([started, log, finished])
  expect(ended).toMatchObject({ note: 'Benchmark did not finish.', activity: { raw: 'old\n' } })
  const preparing = { id: 's', running: true, currentBuild: 1, stage: 'preparing' } as ForgeSeries
  const next: RunUpdate[] = [started, { kind: 'launched', phase: 'score' }, { kind: 'series', series: preparing }]
  for (const news of next)
    expect(fold([news], ended)).toMatchObject({ running: true, note: null, details: null, activity: { raw: '' } })
})

test('a series stays live between its builds, and its old records are passed over', () => {
  const series = (running: boolean, currentBuild: 1 | 2, stage: string) =>
    ({ id: 's', running, currentBuild, stage }) as ForgeSeries
  const between = fold([started, { kind: 'finished', end: { series: series(true, 1, 'between-builds') } }])
  expect(between).toMatchObject({ running: true, workdir: null, phase: 'boot' })
  const ended = fold([{ kind: 'series', series: series(false, 2, 'finished') }], between)
  expect(ended).toMatchObject({ running: false, note: { seriesStage: 'finished' } })
  expect(fold([{ kind: 'series', series: series(true, 2, 'running') }], ended)).toBe(ended)
})

test('with what a build goes on is known, whoever started it, and of a scoring there is nothing to know', () => {
  const choice = { provider: 'acme', model: 'kestrel', maxUsd: 5 }
  const build: RunUpdate = { ...started, run: { ...started.run, nodes: 1, sampling: {}, choice } }
  expect(currentRunOrder(fold([build]))).toEqual({ nodes: 1, sampling: {}, choice })
  const found: RunUpdate = {
    kind: 'found',
    status: { ...status, sampling: { topP: 1 } },
    asked: NO_RUN.generation,
    now,
  }
  expect(currentRunOrder(fold([found]))).toEqual({ nodes: 3, sampling: { topP: 1 } })
  expect(currentRunOrder(fold([build, { kind: 'started', run: { ...started.run, provider: 'acme' }, now }]))).toBeNull()

  const series = { id: 's', running: true, currentBuild: 1, stage: 'preparing', provider: 'acme', model: 'kestrel' }
  const modelFields = { sent: { seed: 1 }, pinnedByTier: [] }
  const preparing = fold([{ kind: 'series', series: { ...series, modelFields } as unknown as ForgeSeries }])
  expect(currentRunOrder(preparing)?.choice).toMatchObject({ model: 'kestrel', modelFields: { seed: 1 } })
})

test('only the exact sentences count as a cancel', () => {
  expect(['run cancelled', 'no verdict produced. run cancelled'].map(isCancelMessage)).toEqual([true, false])
})

test('the stage is told by the harness, else by the swarm', () => {
  const swarm = { present: true, finished: false }
  expect(displayedStage({ scored: false, phase: 'boot' }, swarm)).toBe('build')
  expect(displayedStage({ scored: false, phase: 'boot' }, { present: true, finished: true })).toBe('score')
  expect(displayedStage({ scored: false, phase: 'score' }, swarm)).toBe('score')
  expect(displayedStage({ scored: true, phase: 'score' }, swarm)).toBe('done')
})
