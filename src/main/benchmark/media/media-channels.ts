import type { BenchmarkMedia } from '../../../shared/benchmark/media.ts'
import { isText } from '../../../shared/checks.ts'
import { handleRequest } from '../../channels.ts'
import { readLastBenchmark } from '../status/read-results.ts'
import { readMediaManifest } from './media-manifest.ts'
import { mediaServer } from './media-server.ts'
import { readRunShots } from './run-shots.ts'

async function listRecordings(runDir: unknown): Promise<BenchmarkMedia> {
  if (!isText(runDir) || !runDir) return { videos: [], error: 'Missing run directory' }
  const { videos, error } = await readMediaManifest(runDir)
  if (error !== undefined) return { videos, error }
  const played = videos.map(async (video) => {
    const { caption, mimeType, sha256, bytes } = video
    return { caption, mimeType, sha256, bytes, url: await mediaServer.expose(video) }
  })
  return { videos: await Promise.all(played) }
}

export function registerMediaChannels(): void {
  handleRequest('benchmark-media', (_event, runDir) => listRecordings(runDir))
  handleRequest('benchmark-shots', async (_event, folder) => {
    const runDir = folder || (await readLastBenchmark())?.workdir
    return isText(runDir) && runDir ? readRunShots(runDir) : []
  })
}
