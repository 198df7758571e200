import { PassThrough } from 'node:stream'
import { expect, it } from 'vitest'
import { readEngineOutput } from './engine-output.ts'
import type { EngineProcess } from './engine-process.ts'

it('masks the secret in the engine’s output even if it is split between chunks', async () => {
  const stderr = new PassThrough()
  const engine = { child: { stdout: new PassThrough(), stderr }, gone: Promise.resolve() } as unknown as EngineProcess
  const written: string[] = []
  const output = readEngineOutput(engine, {
    secret: 'abcabd',
    place: '',
    logger: { info() {}, error() {} },
    errorFile: { write: (text) => void written.push(String(text)), end() {} },
    onErrorLine() {},
    onFingerprint() {},
  })
  for (const chunk of ['token=abca', 'bcab', 'd und für ab', 'c\n', 'the end: abca'])
    stderr.emit('data', Buffer.from(chunk))
  stderr.end()
  await output.lastWords
  expect(written.join('')).toBe('token=abcREDACTED und für abc\nthe end: abca')
  expect(output.errorLog.join('')).toBe('token=abcREDACTED und für abcthe end: abca')
})
