import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { app } from 'electron'
import { resolveEngineBinary } from '../backend/engine-binary.ts'

export const resolveEnginePath = (): string => resolveEngineBinary(app.isPackaged, process.resourcesPath)

export async function sha256OfFile(path: string): Promise<string> {
  const digest = createHash('sha256')
  await pipeline(createReadStream(path), digest)
  return digest.digest('hex')
}
