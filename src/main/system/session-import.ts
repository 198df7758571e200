import { execFile } from 'node:child_process'
import { delimiter, dirname } from 'node:path'
import { app } from 'electron'
import type { CommandOutcome } from '../../shared/channels'
import { errorText } from '../../shared/error-text'
import { resolveEngineBinary } from '../backend/engine-binary'
import { handle } from '../channels'

/** Runs one of the engine's own commands, with the engine's folder first on the search path. */
export function runEngineCommand(binary: string, words: string[], timeout: number): Promise<CommandOutcome> {
  const name = process.platform === 'win32' ? 'Path' : 'PATH'
  const env = { ...process.env, [name]: [dirname(binary), process.env[name]].filter(Boolean).join(delimiter) }
  return new Promise((resolve) => {
    execFile(binary, words, { env, timeout, maxBuffer: 64 * 1024 * 1024 }, (error, stdout, stderr) =>
      resolve({
        ok: !error,
        stdout,
        stderr,
        error: error?.killed ? `The engine was stopped after ${timeout / 1000} seconds.` : (error?.message ?? null),
      }),
    )
  })
}

export function registerSessionImport(): void {
  handle('import-claude-code', async (_event, words) => {
    try {
      if (!Array.isArray(words) || !words.every((word) => typeof word === 'string'))
        throw new Error('import-claude-code expects a list of words')
      const binary = resolveEngineBinary(app.isPackaged, process.resourcesPath)
      return await runEngineCommand(binary, ['import', 'claude-code', ...words, '--apply', '--yes'], 120_000)
    } catch (error) {
      return { ok: false, stdout: '', stderr: '', error: errorText(error) }
    }
  })
}
