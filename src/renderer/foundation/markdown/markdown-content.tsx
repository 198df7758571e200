import './markdown.css'
import { memo, useEffect, useState } from 'react'
import { useDrawn } from '../kit/use-drawn.ts'
import { cn } from '../look/cn.ts'
import { MarkdownBlock } from './markdown-block.tsx'
import { LinkOpener } from './message-link.tsx'
import { type Block, readBlocks } from './read-blocks.ts'
import type { References } from './references.ts'

/** A text that has not changed for so long is not being written any more. */
const STILL_MS = 1000
/** A text as short as this, when it first appears, is the beginning of one. */
const BEGINNING = 24

/** Whether somebody is still writing a text. */
function useIsGrowing(text: string) {
  const [still, setStill] = useState(text.length > BEGINNING ? text : undefined)
  useEffect(() => {
    if (text === still) return
    const timer = setTimeout(() => setStill(text), STILL_MS)
    return () => clearTimeout(timer)
  }, [text, still])
  return text !== still
}

function useReading(text: string) {
  const [reading, setReading] = useState(() => readBlocks(text))
  if (reading.text !== text) setReading(readBlocks(text, reading))
  useEffect(() => {
    if (reading.isWhole) return
    const timer = setTimeout(() => setReading(readBlocks(reading.text, reading)))
    return () => clearTimeout(timer)
  }, [reading])
  return reading
}

const Group = memo(function Group({
  blocks,
  references,
  isTextGrowing,
  isOpen,
}: {
  blocks: readonly Block[]
  references: References
  isTextGrowing: boolean
  isOpen: boolean
}) {
  return blocks.map((block, i) => (
    <MarkdownBlock
      // biome-ignore lint/suspicious/noArrayIndexKey: a block never changes its place
      key={i}
      block={block}
      references={references}
      isTextGrowing={isTextGrowing}
      isOpen={isOpen && i === blocks.length - 1}
    />
  ))
})

/**
 * The one view of markdown texts. While a text grows, only its last block is parsed and drawn again.
 */
export const MarkdownContent = memo(function MarkdownContent({
  content,
  className = '',
}: {
  content: string
  className?: string
}) {
  const isGrowing = useIsGrowing(content)
  const reading = useReading(content)
  const { groups, isOpen } = reading
  const drawn = useDrawn(groups.length, 1)
  // A target that is still being written would lead elsewhere with every letter.
  const { references } = isGrowing ? reading.draft : reading
  return (
    <LinkOpener>
      <div className={cn('qv-prose', className)}>
        {groups.slice(0, drawn).map((blocks, i) => (
          <Group
            // biome-ignore lint/suspicious/noArrayIndexKey: a group never changes its place
            key={i}
            blocks={blocks}
            references={references}
            isTextGrowing={isGrowing}
            isOpen={isGrowing && isOpen && i === groups.length - 1}
          />
        ))}
      </div>
    </LinkOpener>
  )
})
