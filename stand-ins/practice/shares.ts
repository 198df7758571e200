import { acrossMacs } from './across-macs/across-macs.ts'
import { dictation } from './dictation.ts'
import { everyday } from './everyday/everyday.ts'
import { link } from './link/link.ts'
import { linkedSessions } from './linked-sessions/linked-sessions.ts'
import { localInference } from './local-inference.ts'
import { playedMacs } from './macs/played-macs.ts'
import { mediaModels } from './media-models.ts'
import { playedNodes } from './nodes/played-nodes.ts'
import { openRouter } from './openrouter.ts'
import { providerKeys } from './provider-keys.ts'
import type { Share } from './share.ts'
import { sharedChats } from './shared-chats.ts'

/** The whole practice world. A share may build on those above it. */
// biome-ignore format: a line for each subject
export const shares: Share[] = [
  everyday,
  providerKeys,
  openRouter,
  sharedChats,
  dictation,
  mediaModels,
  localInference,
  playedMacs,
  link,
  linkedSessions,
  acrossMacs,
  playedNodes,
]
