import { extname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { readForeignFile } from '../../src/main/files/guarded-read.ts'
import { expandHome } from '../../src/main/folders/path-roots.ts'

const LARGEST_PICTURE = 50 * 2 ** 20

/** Markdown writes a blank in an address as %20. */
export function plainAddress(source: string): string {
  try {
    return decodeURIComponent(source)
  } catch {
    return source
  }
}

function pathIn(source: string): string | undefined {
  try {
    if (/^file:/i.test(source)) return fileURLToPath(source)
  } catch {
    return undefined
  }
  // One letter before the colon is a drive of Windows.
  return /^[a-z][a-z\d+.-]+:/i.test(source) ? undefined : expandHome(plainAddress(source))
}

/** A picture of this computer as an address that holds it; nothing when none of the folders has a file of that name. */
export function findPicture(source: string, folders: string[]): string | undefined {
  if (/^data:image\//i.test(source)) return source
  const path = pathIn(source)
  if (!path) return undefined
  for (const folder of folders) {
    const file = resolve(folder, path)
    try {
      const data = readForeignFile(file, LARGEST_PICTURE)
      const kind = extname(file).slice(1).toLowerCase()
      return `data:image/${kind === 'svg' ? 'svg+xml' : kind};base64,${data.toString('base64')}`
    } catch {}
  }
  return undefined
}
