import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { errorText } from '../../shared/error-text.ts'
import type { mainLog } from '../log/main-log.ts'
import { resolveEngineBinary } from './engine-binary.ts'
import { openErrorOutputFile, readEngineOutput } from './engine-output.ts'
import { type ExitDetails, launchEngineProcess, type StopOutcome, settlesWithin } from './engine-process.ts'
import { type HttpFetch, waitForEngineReady } from './readiness.ts'
import { buildServeEnv } from './serve-environment.ts'
import { createStartupReport, type StartupReport } from './startup-report.ts'

/** A running engine. */
export interface ServeHandle {
  /** Includes the secret */
  acpUrl: string
  workingDir: string
  process: ChildProcess
  errorLog: readonly string[]
  certFingerprint: string | null
  cleanup(): Promise<StopOutcome>
  hasExited(): boolean
  getExitDetails(): ExitDetails
  startupDiagnosticsPath: string | null
}

export interface ServeOptions {
  dir?: string
  serverSecret: string
  tls?: boolean
  env?: Record<string, string | undefined>
  isPackaged: boolean
  resourcesPath?: string
  logger: Pick<typeof mainLog, 'info' | 'error'>
  diagnosticsDir?: string
  stderrLogPath?: string
  readinessFetch: HttpFetch
  sigkillAfterMs?: number
}

/**
 * How long an engine gets to exit. It stops its own processes one after the other first, so this is the sum of their
 * grace periods.
 */
export const stopDeadlineMs = 5_000 + 5_000 + 10_000 + 5_000 + 15_000 + 20_000 + 5_000 + 1_000

const fingerprintWaitMs = 5_000

async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  server.close()
  await once(server, 'close')
  return port
}

/**
 * Starts an engine and resolves once it is ready for use. If the start fails, stops the process again and rejects with
 * the reason.
 */
export async function startServeBackend(options: ServeOptions): Promise<ServeHandle> {
  const workingDir = options.dir ?? process.cwd()
  const report = options.diagnosticsDir ? createStartupReport(options.diagnosticsDir, workingDir) : null
  try {
    return await startEngine(options, workingDir, report)
  } catch (error) {
    if (!report) throw error
    throw new Error(`${errorText(error)} Startup diagnostics: ${report.path}`, { cause: error })
  }
}

async function startEngine(
  options: ServeOptions,
  workingDir: string,
  report: StartupReport | null,
): Promise<ServeHandle> {
  const { tls = false, logger } = options
  const secret = options.serverSecret.trim()
  if (!secret) {
    const message = 'MARLO_SERVER__SECRET_KEY is required for qva serve'
    report?.record('configuration_error', { message })
    throw new Error(message)
  }
  let binaryPath: string
  try {
    binaryPath = resolveEngineBinary(options.isPackaged, options.resourcesPath)
  } catch (error) {
    report?.record('binary_resolve_error', { message: errorText(error) })
    throw error
  }

  const port = await findFreePort()
  const baseUrl = `${tls ? 'https' : 'http'}://127.0.0.1:${port}`
  const statusUrl = `${baseUrl}/status`
  const acpUrl = (token: string) => `${tls ? 'wss' : 'ws'}://127.0.0.1:${port}/acp?token=${token}`
  const place = `port ${port} and dir ${workingDir}`
  const args = ['serve', ...(tls ? ['--tls'] : []), '--platform', 'desktop', '--host', '127.0.0.1']
  args.push('--port', String(port), '--exit-when-stdin-closes')

  logger.info(`Starting marlo serve from: ${binaryPath} on port ${port} in dir ${workingDir}`)
  report?.fill({
    binaryPath,
    httpBaseUrl: baseUrl,
    readinessUrl: statusUrl,
    statusUrl,
    healthUrl: `${baseUrl}/health`,
    acpUrl: acpUrl('REDACTED'),
  })
  report?.record('spawn_start', { binaryPath, port, tls, workingDir, args })
  const engine = launchEngineProcess({
    binaryPath,
    args,
    cwd: workingDir,
    env: buildServeEnv(secret, binaryPath, options.env),
    place,
    killAfterMs: options.sigkillAfterMs ?? stopDeadlineMs,
    logger,
    onExit({ code, signal }) {
      report?.fill({ childExitCode: code, childExitSignal: signal })
      report?.record('child_exit', { code, signal })
    },
    onSpawnError({ message, name }) {
      output.errorLog.push(message)
      report?.record('spawn_error', { message, name })
    },
  })
  const { child, isGone } = engine
  const exitDetails = () => engine.exitDetails() ?? { code: null, signal: null }
  if (child.pid !== undefined) {
    report?.fill({ pid: child.pid })
    report?.record('spawn_success', { pid: child.pid })
  }

  const errorFile = options.stderrLogPath ? openErrorOutputFile(options.stderrLogPath, logger) : null
  const now = () => new Date().toISOString()
  errorFile?.write(`\n===== marlo serve pid=${child.pid ?? '?'} port=${port} started ${now()} =====\n`)
  const output = readEngineOutput(engine, {
    secret,
    place,
    logger,
    errorFile,
    onErrorLine: (line) => report?.addErrorLine(line),
    onFingerprint: (certFingerprint) => report?.record('fingerprint_received', { certFingerprint }),
  })
  void output.lastWords.then(() => {
    const { code, signal } = exitDetails()
    errorFile?.end(`===== marlo serve exited code=${code} signal=${signal} at ${now()} =====\n`)
  })

  const endFailedStart = async () => {
    if (isGone()) await output.lastWords
    output.stopAnalysing()
    await engine.stop()
  }
  const failure = (sentence: string) => {
    const exit = engine.exitDetails()
    const ending = exit ? ` Process exited with code ${exit.code} and signal ${exit.signal}.` : ''
    const words = output.errorLog.length > 0 ? ` Stderr: ${output.errorLog.join('\n')}` : ''
    return new Error(`${sentence}${ending}${words}`)
  }

  const ready = await waitForEngineReady({
    baseUrl,
    fetch: options.readinessFetch,
    isGone,
    errorLines: output.errorLog,
    record(event, details) {
      if (event === 'healthcheck_success') report?.fill({ healthCheckSucceeded: true })
      report?.record(event, details)
    },
  })
  if (!ready) {
    await endFailedStart()
    throw failure(`qva serve did not become ready on ${statusUrl}.`)
  }

  let certFingerprint: string | null = null
  if (tls) {
    const timeoutMs = fingerprintWaitMs
    report?.record('fingerprint_wait_start', { timeoutMs })
    if (await settlesWithin(output.fingerprint, timeoutMs)) certFingerprint = await output.fingerprint
    if (!certFingerprint) {
      await endFailedStart()
      const { code, signal } = exitDetails()
      const exited = engine.exitDetails() !== null
      report?.record('fingerprint_missing', { timeoutMs, exited, exitCode: code, exitSignal: signal })
      throw failure(`qva serve did not emit TLS certificate fingerprint on ${statusUrl}.`)
    }
  }
  output.stopAnalysing()

  return {
    acpUrl: acpUrl(secret),
    workingDir,
    process: child,
    errorLog: output.errorLog,
    certFingerprint,
    cleanup: engine.stop,
    hasExited: isGone,
    getExitDetails: exitDetails,
    startupDiagnosticsPath: report?.path ?? null,
  }
}
