import type { imagesViewMessages } from '../images/messages.ts'
import type { voicesViewMessages } from '../voices/messages.ts'

/** The pages of pictures and of takes name their texts alike, so that what they share can word itself from either. */
export type MediaMessages = typeof imagesViewMessages | typeof voicesViewMessages
