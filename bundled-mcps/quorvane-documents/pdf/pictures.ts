import { extname } from 'node:path'
import { plainAddress, readPicture } from '../files/picture-file.ts'

/** A picture of this computer as an address that holds it; nothing when there is none. */
export function embeddedPicture(source: string, document: string): string | undefined {
  if (/^data:image\//i.test(source)) return source
  try {
    const data = readPicture(source, document)
    const kind = extname(plainAddress(source)).slice(1).toLowerCase()
    return `data:image/${kind === 'svg' ? 'svg+xml' : kind};base64,${data.toString('base64')}`
  } catch {
    return undefined
  }
}
