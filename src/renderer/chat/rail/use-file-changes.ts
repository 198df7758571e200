import { useState } from 'react'
import type { ChatMessage, Messages } from '../../engine/chat/chat-message.ts'
import { useChat } from '../controller/chat-scope.ts'
import { digestOf } from '../conversation/message-digest.ts'
import { type FileChanges, fileChangeTotals } from '../tool-calls/file-changes.ts'

const hasChanges = (message: ChatMessage) => digestOf(message).responses.some(({ metadata }) => metadata?.fileDiff)

/** Adds the changes up again only when there are others. */
function createChangesReader() {
  let known: Messages = []
  let changes: FileChanges = { files: [], added: 0, removed: 0 }
  return (messages: Messages) => {
    const changing = messages.filter(hasChanges)
    if (changing.length === known.length && changing.every((message, at) => message === known[at])) return changes
    known = changing
    changes = fileChangeTotals(changing)
    return changes
  }
}

/** The files that the tools of this chat changed. */
export function useFileChanges(): FileChanges {
  const [read] = useState(createChangesReader)
  return useChat((chat) => read(chat.messages))
}
