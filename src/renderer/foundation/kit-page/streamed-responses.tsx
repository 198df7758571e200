import { useEffect, useState } from 'react'
import { SearchContainer } from '../find/search-container.tsx'
import { findShortcutLabel } from '../find/shortcut-labels.ts'
import { Button } from '../kit/button.tsx'
import { ScrollArea } from '../kit/scroll-area.tsx'
import { surfaces } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { monoTextareaClass } from '../look/field-classes.ts'
import { MarkdownContent } from '../markdown/markdown-content.tsx'
import answer from './answer.md?raw'
import { Labelled, Section } from './sample.tsx'

/** How many characters to add in each step. This is about as fast as a good model writes. */
const CHARS_PER_STEP = 4
const STEP_MS = 16

export function StreamedResponses() {
  const [text, setText] = useState(answer)
  const [written, setWritten] = useState(Number.POSITIVE_INFINITY)
  const isWriting = written < text.length

  useEffect(() => {
    if (!isWriting) return
    const timer = setInterval(() => setWritten((length) => length + CHARS_PER_STEP), STEP_MS)
    return () => clearInterval(timer)
  }, [isWriting])

  return (
    <Section
      id="answers"
      title="Answers"
      lead={`A model’s answers, rendered as in a chat. ${findShortcutLabel()} finds text in them, even while they’re being written.`}
    >
      <Button
        size="sm"
        className="self-start"
        onClick={() => setWritten(isWriting ? Number.POSITIVE_INFINITY : CHARS_PER_STEP)}
      >
        {isWriting ? 'Show all of it' : 'Write it again'}
      </Button>
      <ScrollArea
        data-search-scroll-area
        autoScroll={isWriting}
        paddingX={5}
        paddingY={5}
        className={cn('h-[720px] max-w-[802px]', surfaces.card)}
      >
        <SearchContainer>
          <div data-testid="kit-answer">
            <MarkdownContent content={text.slice(0, written)} />
          </div>
        </SearchContainer>
      </ScrollArea>
      <div className="max-w-[802px]">
        <Labelled name="Its text">
          {(id) => (
            <textarea
              id={id}
              rows={8}
              value={text}
              onChange={(event) => setText(event.target.value)}
              className={monoTextareaClass}
            />
          )}
        </Labelled>
      </div>
    </Section>
  )
}
