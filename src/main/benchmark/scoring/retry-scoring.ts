import { spawn } from 'node:child_process'
import { lstat, mkdir, readFile, realpath } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { powerSaveBlocker } from 'electron'
import { emptyBenchmarkActivity, foldBenchmarkActivity, type OutputStream } from '../../../shared/benchmark/activity'
import { familyDisplayNames } from '../../../shared/benchmark/families'
import type { BenchmarkFinished } from '../../../shared/benchmark/live-run'
import type { BenchmarkResult } from '../../../shared/benchmark/result'
import { benchmarkRunKey } from '../../../shared/benchmark/sessions'
import { type BenchmarkVerdict, hasValidVerdictScore, summarizeVerdict } from '../../../shared/benchmark/verdict'
import { isText, textOrAbsent } from '../../../shared/checks'
import { errorText } from '../../../shared/error-text'
import { parsedJson } from '../../../shared/parsed-json'
import { writeInside } from '../../files/guarded-write'
import { benchmarkRecordsDir } from '../folders'
import { endOf, followHarnessOutput, spawnWithPowerHold, writeHarnessPidFile } from '../harness/harness-process'
import { joinedCalls } from '../joined-calls'
import { finishBenchmarkBuild, shotSnapshotFolder } from '../ledger/finish-build'
import { updateSessionByLaunchKey } from '../ledger/session-index'
import { latestResultPath, runResultPath } from '../ledger/stored-results'
import { pushToPages } from '../push-to-pages'
import { type ActiveBenchmarkRun, isBenchmarkActive, runState } from '../run-state'
import { showBenchmarkEnding, startBenchmarkTray } from '../tray/follow-run'
import { type PreparedScoring, prepareScoring } from './prepare-scoring'
import { withResultBackup } from './result-backup'

/**
 * Scores a saved build once more, without building it again: one whose scoring did not finish, or with "rescore" one
 * that has a score. The new verdict takes the old one's place whole, or not at all.
 */
export async function retryBenchmarkScoring(runId: unknown, mode?: unknown): Promise<BenchmarkResult> {
  if (isBenchmarkActive()) throw new Error('A benchmark is already running.')
  runState.benchmarkLaunching = true
  try {
    return await scoreAgain(await prepareScoring(runId, mode === 'rescore'))
  } finally {
    runState.benchmarkLaunching = false
  }
}

async function scoreAgain(attempt: PreparedScoring): Promise<BenchmarkResult> {
  const { id, folder, startedAt, row, launchKey } = attempt
  await mkdir(folder, { recursive: true })
  noteStatus(attempt, 'scoring')
  let scoring: ReturnType<typeof startScoring>
  try {
    const scoringAttempts = [...(row.scoringAttempts ?? []), { id, startedAt }]
    updateSessionByLaunchKey(launchKey, { outcome: 'running', scoringAttempts }, true)
    scoring = startScoring(attempt)
  } catch (error) {
    noteFailure(attempt, 'failed', errorText(error))
    throw error
  }

  const { run, ended } = scoring
  const finish = (end: BenchmarkFinished) => {
    if (runState.activeBenchmarkRun === run) runState.activeBenchmarkRun = null
    showBenchmarkEnding(run.tray, run.nodes, end)
    pushToPages('benchmark-finished', end)
  }
  try {
    await ended
    const result = await takeNewVerdict(attempt)
    finish({ row: result })
    return result
  } catch (error) {
    let details = errorText(error)
    try {
      noteFailure(attempt, run.cancelled ? 'cancelled' : 'failed', details)
    } catch (problem) {
      details += ` Failure record could not be saved: ${errorText(problem)}`
    }
    if (run.cancelled) {
      finish({ cancelled: true, details })
      throw new Error('Scoring cancelled.')
    }
    const sentence =
      row.outcome === 'finished'
        ? 'Re-score did not finish. The previous result is kept.'
        : 'Scoring did not finish. The completed build is saved; you can retry scoring.'
    finish({ error: sentence, details })
    throw new Error(sentence)
  }
}

/** Starts the scorer and follows it. `ended` fails unless it has done its work. */
function startScoring({ folder, startedAt, row, receipt, family, tree, command }: PreparedScoring) {
  if (runState.isEnding) throw new Error('Scoring cancelled.')
  const { child, releasePower } = spawnWithPowerHold(powerSaveBlocker, () =>
    spawn(command.program, command.words, {
      cwd: tree,
      env: command.env,
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true,
    }),
  )
  const end = endOf(child)
  writeHarnessPidFile(child, `${familyDisplayNames[family]} rescore`)
  const provider = textOrAbsent(receipt.provider)
  const { scorerVersion } = row
  const run: ActiveBenchmarkRun = {
    ...{ child, releasePower, provider, workdir: tree, nodes: row.nodes ?? 1, runId: row.runId },
    startedAt: row.startedAt,
    activityStartedAt: startedAt,
    phase: 'score',
    sampling: {},
    scored: false,
    cancelled: false,
    lastLine: null,
    activity: emptyBenchmarkActivity(),
    tray: {
      scorerVersion,
      model: textOrAbsent(receipt.model) ?? null,
      rescore: true,
      callsUsed: null,
      callBudget: null,
      callsFinal: false,
      counter: null,
    },
    providerErrors: null,
  }
  runState.activeBenchmarkRun = run
  startBenchmarkTray()
  pushToPages('benchmark-started', { workdir: tree, startedAt, phase: 'score', provider, scorerVersion })

  let stream: OutputStream = 'stdout'
  const tellPages = joinedCalls(() => pushToPages('benchmark-log', { phase: 'score', activity: run.activity, stream }))
  const output = followHarnessOutput(child, join(folder, 'harness-console.log'), {
    line(line, from) {
      run.activity = foldBenchmarkActivity(run.activity, line, from, Date.now())
    },
    piece(from) {
      stream = from
      tellPages.ask()
    },
  })

  const ended = end.then(async ({ code, error }) => {
    tellPages.flush()
    const problem = await output.closeLog().then(
      () => error,
      (unwritten: Error) => error ?? unwritten,
    )
    if (run.cancelled) throw new Error('Scoring cancelled. The completed build and prior evidence are preserved.')
    if (problem) throw problem
    if (code !== 0) throw new Error(`Scoring failed (exit ${code}). ${output.tail()}`)
  })
  return { run, ended }
}
