import { dictation } from './dictation.ts'
import { everyday } from './everyday/everyday.ts'
import { mediaModels } from './media-models.ts'
import { openRouterHosts } from './openrouter-hosts.ts'
import { providerKeys } from './provider-keys.ts'
import type { Share } from './share.ts'
import { sharedChats } from './shared-chats.ts'

/** The whole practice world. A share may build on those above it. */
// biome-ignore format: a line for each subject
export const shares: Share[] = [
  everyday,
  providerKeys,
  openRouterHosts,
  sharedChats,
  dictation,
  mediaModels,
]
