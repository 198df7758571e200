import { openRegularFile } from '../files/guarded-read.ts'

/**
 * The end of a text file, from a whole line on when it is longer than asked for. Null when it cannot be read, and for
 * what is no file of its own: a link could lead anywhere, and a pipe keeps its reader waiting for ever.
 */
export async function readFileTail(path: string, limit: number): Promise<{ text: string; bytes: number } | null> {
  try {
    const file = await openRegularFile(path)
    if (!file) return null
    try {
      const { size } = await file.stat()
      const wanted = Buffer.alloc(Math.min(size, limit))
      const { bytesRead } = await file.read(wanted, 0, wanted.length, size - wanted.length)
      const end = wanted.subarray(0, bytesRead)
      const text = end.toString()
      return { text: size > limit ? text.slice(text.indexOf('\n') + 1) : text, bytes: size }
    } finally {
      await file.close()
    }
  } catch {
    return null
  }
}
