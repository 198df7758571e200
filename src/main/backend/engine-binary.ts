import { statSync } from 'node:fs'
import { join, resolve } from 'node:path'

const binaryNames = ['qva', 'marlo'].map((name) => (process.platform === 'win32' ? `${name}.exe` : name))

const isFile = (path: string) => {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/**
 * Returns the path of the engine's executable: `MARLO_BINARY` in development, the bundled one in a packaged build, or
 * else the one in this repository.
 */
export function resolveEngineBinary(isPackaged: boolean, resourcesPath?: string): string {
  const chosen = process.env.MARLO_BINARY
  if (chosen) {
    if (isPackaged) throw new Error('MARLO_BINARY is only supported in development builds')
    const path = resolve(chosen)
    if (isFile(path)) return path
    throw new Error(`Invalid MARLO_BINARY path: ${chosen} (pwd is ${process.cwd()})`)
  }
  const folders =
    isPackaged && resourcesPath
      ? [join(resourcesPath, 'bin'), resourcesPath]
      : [resolve('src', 'bin'), resolve('..', '..', 'target', 'release'), resolve('..', '..', 'target', 'debug')]
  const candidates = binaryNames.flatMap((name) => folders.map((folder) => join(folder, name)))
  const found = candidates.find(isFile)
  if (!found) throw new Error(`The qva binary was not found in any of the possible paths: ${candidates.join(', ')}`)
  return found
}
