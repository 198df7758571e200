import { useEffect, useState } from 'react'
import { SearchContainer } from '../find/search-container'
import { Button } from '../kit/button'
import { MarkdownContent } from '../markdown/markdown-content'
import answer from './answer.md?raw'
import { Section } from './sample'

const PIECE = 12
const STEP_MS = 30

/** A long text as a model writes it, all at once or piece by piece. */
export function Answers() {
  const [length, setLength] = useState(answer.length)
  const isWriting = length < answer.length

  useEffect(() => {
    if (!isWriting) return
    const timer = setInterval(() => setLength((now) => now + PIECE), STEP_MS)
    return () => clearInterval(timer)
  }, [isWriting])

  return (
    <Section
      id="answers"
      title="Answers"
      lead="Texts of a model: everything that markdown has, and what it may not do."
    >
      <Button size="sm" className="self-start" onClick={() => setLength(isWriting ? answer.length : 0)}>
        {isWriting ? 'Show all of it' : 'Write it again'}
      </Button>
      <SearchContainer>
        <div data-testid="kit-answer" className="max-w-[760px]">
          <MarkdownContent content={answer.slice(0, length)} />
        </div>
      </SearchContainer>
    </Section>
  )
}
