import { useState } from 'react'
import { copyText } from '../../../../foundation/clipboard/copy-text.ts'
import { useCopiedState } from '../../../../foundation/clipboard/use-copied-state.ts'
import { PreformattedText } from '../content/preformatted-text.tsx'
import { TextButton } from '../content/text-button.tsx'

const SHORT_LINES = 24
const COPIED_MS = 1200

/** Shows the output of a command. Long output is truncated until the user expands it. */
export function ExpandableOutput({ text, failed = false }: { text: string; failed?: boolean }) {
  const [isWhole, setIsWhole] = useState(false)
  const [isCopied, noteCopy] = useCopiedState(COPIED_MS)
  const lines = text.split('\n').length
  const isLong = lines > SHORT_LINES

  return (
    <div>
      <div className="relative">
        <div className={isLong && !isWhole ? 'max-h-64 overflow-hidden mask-b-from-85%' : undefined}>
          <PreformattedText text={text} wrap tone={failed ? 'error' : 'normal'} className="pr-16" />
        </div>
        <TextButton onClick={() => void copyText(text).then(noteCopy)} className="absolute top-2 right-3">
          {isCopied ? 'copied' : 'copy'}
        </TextButton>
      </div>
      {isLong && (
        <TextButton aria-expanded={isWhole} onClick={() => setIsWhole(!isWhole)} className="mt-1">
          {isWhole ? 'Show less' : `Show all (${lines} lines)`}
        </TextButton>
      )}
    </div>
  )
}
