import { createHash } from 'node:crypto'
import { realpath, stat } from 'node:fs/promises'
import type { PictureResult } from '../../shared/channels.ts'
import { readFileInside } from '../files/guarded-read.ts'
import { findNamedFile } from '../files/page-files.ts'
import { expandHome, isInside } from '../folders/path-roots.ts'
import { assetSchemes } from './cached-media.ts'

interface Place {
  file: string
  folder: string
}

/** What an answer can be copied with, into a mail for example. Photos are larger, and no page could hold an album of them. */
const CHART_BYTES = 2 ** 20

/** The photos, by the addresses at which pages find them. */
const photos = new Map<string, Place>()

/** Of all other pictures, the browser finds out by itself what they are. */
const typeOf = (file: string) => (/\.svg$/i.test(file) ? 'image/svg+xml' : 'image/png')

/** A picture that a text of a chat names. It is shown from inside the chat's folder only, and through no link out of it. */
export async function findNamedPicture(path: string, workingDir: string): Promise<PictureResult> {
  const found = findNamedFile(path, workingDir)
  if (!found) return { problem: 'missing' }
  const [file, folder] = [await realpath(found), await realpath(expandHome(workingDir))]
  if (!isInside(file, folder)) return { problem: 'outside' }
  const { size, mtimeMs } = await stat(file)
  if (size > CHART_BYTES) {
    // However often a photo is asked for, it has one address, until it changes.
    const url = `${assetSchemes[0]}://photo/${createHash('sha256').update(`${mtimeMs} ${file}`).digest('hex')}`
    photos.set(url, { file, folder })
    return { url }
  }
  const data = await readFileInside(folder, file)
  return data ? { url: `data:${typeOf(file)};base64,${data.toString('base64')}` } : { problem: 'unreadable' }
}

/** Answers a page that shows a photo; nothing for another address. */
export async function servePhoto({ url }: Request): Promise<Response | undefined> {
  const place = photos.get(url)
  if (!place) return
  const data = await readFileInside(place.folder, place.file).catch(() => null)
  return new Response(data && new Uint8Array(data), {
    status: data ? 200 : 404,
    headers: { 'Content-Type': typeOf(place.file) },
  })
}
