import { useEffect, useEffectEvent, useReducer } from 'react'
import type { BenchmarkRunAnswer } from '../../../shared/benchmark/result.ts'
import { errorText } from '../../../shared/error-text.ts'
import type { RunSampling } from '../../../shared/swarm/run-sampling.ts'
import { usePush } from '../../foundation/window/use-push.ts'
import { foldLiveRun, isCancelMessage, NO_RUN } from './live-run.ts'

const ASK_AGAIN_MS = 1_000

/** That a run was cancelled is said already. */
const withoutCancel = (details: string) => (isCancelMessage(details) ? null : details)

/** Follows the benchmark that runs, whoever started it, and starts and cancels one. */
export function useLiveRun() {
  const [run, tell] = useReducer(foldLiveRun, NO_RUN)

  usePush('benchmark-started', (started) => tell({ kind: 'started', run: started, now: Date.now() }))
  usePush('benchmark-log', (log) => tell({ kind: 'log', log, now: Date.now() }))
  usePush('benchmark-finished', (end) => tell({ kind: 'finished', end }))
  usePush('benchmark-series', (series) => tell({ kind: 'series', series }))

  const ask = useEffectEvent(async (kind: 'found' | 'polled') => {
    const asked = run.generation
    const status = await window.desktopBridge.benchmarkStatus().catch(() => null)
    if (status) tell({ kind, status, asked, now: Date.now() })
  })

  const readLatest = useEffectEvent(async () => {
    const result = await window.desktopBridge.benchmarkRead().catch(() => null)
    if (result) tell({ kind: 'latest', result })
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a refused start asks once more
  useEffect(() => void ask('found'), [run.lookEdition])
  useEffect(() => void readLatest(), [])

  useEffect(() => {
    if (!run.running) return
    const timer = setInterval(() => void ask('polled'), ASK_AGAIN_MS)
    return () => clearInterval(timer)
  }, [run.running])

  /** Settles when the run is over. The pushes keep the page current meanwhile. */
  const launch = async (start: () => Promise<BenchmarkRunAnswer>, sampling?: RunSampling) => {
    tell({ kind: 'launched', phase: 'boot', sampling })
    try {
      tell({ kind: 'run-answered', answer: await start(), note: 'Run complete.' })
    } catch (error) {
      const details = errorText(error)
      const note = isCancelMessage(details) ? 'Run cancelled.' : 'Benchmark did not finish.'
      tell({ kind: 'run-failed', note, details: withoutCancel(details) })
    }
  }

  /** Scores a saved build: for the first time, or once more. */
  const score = async (runId: string, isAgain: boolean) => {
    const { benchmarkRescore, benchmarkRetryScoring } = window.desktopBridge
    tell({ kind: 'launched', phase: 'score' })
    try {
      const answer = await (isAgain ? benchmarkRescore(runId) : benchmarkRetryScoring(runId))
      tell({ kind: 'run-answered', answer, note: isAgain ? 'Re-score complete.' : 'Run complete.' })
    } catch (error) {
      const details = errorText(error)
      const failed = isAgain ? 'Re-score did not finish — the previous result is kept.' : 'Scoring did not finish.'
      const note = isCancelMessage(details) ? 'Scoring cancelled.' : failed
      tell({ kind: 'run-failed', note, details: withoutCancel(details), isScoring: true })
    }
  }

  const cancel = async () => {
    tell({ kind: 'cancelling', isCancelling: true })
    const refuse = (error: string) => {
      tell({ kind: 'noted', note: `Cancel failed: ${error}` })
      tell({ kind: 'cancelling', isCancelling: false })
    }
    try {
      const answer = await window.desktopBridge.benchmarkCancel()
      if (!answer.ok) refuse(answer.error || 'unknown error')
    } catch (error) {
      refuse(errorText(error))
    }
  }

  return { run, tell, launch, score, cancel }
}
