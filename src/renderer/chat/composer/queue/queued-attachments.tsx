import Paperclip from 'lucide-react/icons/paperclip'
import type { Attachment } from '../../../engine/chat/user-message.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { lostOf } from './message-queue.ts'

/** What goes with a waiting message. */
export function QueuedAttachments({ images }: { images: readonly Attachment[] }) {
  const lost = lostOf({ images })
  return images
    .filter((attachment) => !lost.includes(attachment))
    .map(({ data, mimeType, name = '' }, at) =>
      mimeType.startsWith('image/') ? (
        <img
          // biome-ignore lint/suspicious/noArrayIndexKey: what is attached to a message stays in its order
          key={at}
          src={`data:${mimeType};base64,${data}`}
          alt={name || 'Pasted image'}
          className="size-7 shrink-0 rounded border border-qv-border object-cover"
        />
      ) : (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same
        <Chip key={at} icon={<Paperclip aria-hidden />}>
          {name || mimeType}
        </Chip>
      ),
    )
}
