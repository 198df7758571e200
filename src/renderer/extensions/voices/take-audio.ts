import { cachedRead, useReadUrl } from '../library/file-read-cache.ts'

const audioCache = new Map<string, Promise<string | null>>()

const loadTakeAudio = (path: string) =>
  cachedRead(audioCache, path, async () => {
    const bytes = await window.desktopBridge.readVoicegenTake(path)
    return bytes?.length ? URL.createObjectURL(new Blob([new Uint8Array(bytes)], { type: 'audio/wav' })) : null
  })

export function releaseTakeAudio(path: string): void {
  audioCache.get(path)?.then((url) => url && URL.revokeObjectURL(url))
  audioCache.delete(path)
}

export const useTakeAudio = (path: string, isWanted: boolean) =>
  useReadUrl(isWanted ? ['take-file', path] : null, () => loadTakeAudio(path))

let nowPlaying: HTMLAudioElement | undefined

/**
 * Plays a take and pauses any other take on the page, so that only one plays at a time. If the browser refuses to play
 * it, the take stays paused.
 */
export function playAlone(audio: HTMLAudioElement): void {
  if (nowPlaying !== audio) nowPlaying?.pause()
  nowPlaying = audio
  audio.play().catch(() => {})
}

export function stopForGood(audio: HTMLAudioElement): void {
  audio.pause()
  if (nowPlaying === audio) nowPlaying = undefined
}
