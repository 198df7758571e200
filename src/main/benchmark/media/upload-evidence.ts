import type { EvidenceVideo } from './media-manifest'

/** Answers the board's receipt. */
export async function uploadEvidenceVideo(
  _video: EvidenceVideo,
  _boardUrl: string,
  _installId: string,
  _scorerVersion: string,
): Promise<unknown> {
  throw new Error('This part of Vesk is not available yet.')
}
