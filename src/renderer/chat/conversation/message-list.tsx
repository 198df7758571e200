import { memo, useState } from 'react'
import { useIntl } from 'react-intl'
import type { Messages } from '../../engine/chat/chat-message.ts'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'
import { columnClass } from './column.ts'
import { conversationRows, type Row, type Turn } from './conversation-rows.ts'
import { LoadingIndicator } from './loading-indicator.tsx'
import { MessageRow } from './message-row.tsx'
import { messageListMessages as messages } from './messages.ts'
import { useBatches } from './use-batches.ts'

/** As many messages are drawn again together, at most, when one of them changes. */
const BLOCK = 32

/** Remembers the rows that it made last, so that those which stay the same are the same. */
function createRowReader() {
  let rows: readonly Row[] = []
  let blocks: readonly (readonly Row[])[] = []
  return (list: Messages, turn: Turn) => {
    const next = conversationRows(list, turn, rows)
    if (next !== rows) blocks = inBlocks(next, blocks)
    rows = next
    return blocks
  }
}

function inBlocks(rows: readonly Row[], before: readonly (readonly Row[])[]) {
  const blocks: (readonly Row[])[] = []
  for (let at = 0; at < rows.length; at += BLOCK) {
    const block = rows.slice(at, at + BLOCK)
    const known = before[blocks.length]
    const isSame = known?.length === block.length && block.every((row, i) => row === known[i])
    blocks.push(isSame ? known : block)
  }
  return blocks
}

/** The conversation, from its oldest message that is drawn by now. */
export function MessageList() {
  const { formatMessage } = useIntl()
  const { isActiveSession } = useChatScope()
  const list = useChat((chat) => chat.messages)
  const notifications = useChat((chat) => chat.notifications)
  const isRunning = useChat((chat) => chat.chatState !== 'idle')
  const [readRows] = useState(createRowReader)
  const blocks = readRows(list, { isRunning, notifications })
  const from = useBatches(list.length, isActiveSession)

  return (
    <div data-testid="message-list" className={cn(columnClass, 'flex flex-col pt-4')}>
      {from > 0 && (
        <div className="flex flex-col items-center gap-1 pb-8">
          <LoadingIndicator
            message={formatMessage(messages.loadingMessages, {
              renderedCount: String(list.length - from),
              totalCount: String(list.length),
            })}
          />
          <p className={typeScale.meta}>{formatMessage(messages.searchHint)}</p>
        </div>
      )}
      {blocks.map((rows, at) => {
        const last = rows.at(-1)!
        if (last.index < from) return null
        // biome-ignore lint/suspicious/noArrayIndexKey: rows join at the end, and a block is nothing but its place
        return <Block key={at} rows={rows} from={rows[0]!.index >= from ? 0 : from} />
      })}
    </div>
  )
}

const Block = memo(function Block({ rows, from }: { rows: readonly Row[]; from: number }) {
  return rows.map((row) => row.index >= from && <MessageRow key={row.key} row={row} />)
})
