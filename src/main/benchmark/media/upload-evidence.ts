import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { isText } from '../../../shared/checks.ts'
import { recordOrEmpty } from '../../../shared/is-record.ts'
import { tryParseJson } from '../../../shared/parse-json.ts'
import { createInactivityTimeout } from '../inactivity-timeout.ts'
import { surroundings } from '../surroundings.ts'
import { MAX_PUBLISHED_BYTES } from './evidence-clip.ts'
import type { EvidenceVideo } from './media-manifest.ts'

const INVALID_HEADER_CHARACTERS = /[^\x20-\x7e\xa0-\xff]/g

/** Uploads a recording to the results board, and returns the board's receipt. */
export async function uploadEvidenceVideo(
  video: EvidenceVideo,
  boardUrl: string,
  installId: string,
  scorerVersion: string,
): Promise<unknown> {
  if (video.bytes > MAX_PUBLISHED_BYTES)
    throw new Error(
      'The graded browser clip exceeds the 4 MiB publication limit; preserve the full recording and generate a smaller evidence clip.',
    )
  const bytes = await readFile(video.file)
  if (bytes.length !== video.bytes || createHash('sha256').update(bytes).digest('hex') !== video.sha256)
    throw new Error('Video evidence changed since validation')

  const limit = createInactivityTimeout()
  try {
    const answer = await surroundings.fetch(new URL('/api/benchmark-media', boardUrl).href, {
      method: 'POST',
      headers: {
        'Content-Type': video.mimeType,
        'x-benchmark-install-id': installId,
        'x-benchmark-scorer': scorerVersion,
        'x-benchmark-caption': video.caption.replace(INVALID_HEADER_CHARACTERS, ''),
      },
      body: bytes,
      signal: limit.signal,
    })
    limit.reset()
    const { receipt, error } = recordOrEmpty(tryParseJson(await answer.text()))
    if (!answer.ok) throw new Error(isText(error) && error ? error : `Video upload failed (${answer.status})`)
    if (recordOrEmpty(receipt).sha256 !== video.sha256)
      throw new Error('The uploaded video receipt does not match the graded recording')
    return receipt
  } finally {
    limit.end()
  }
}
