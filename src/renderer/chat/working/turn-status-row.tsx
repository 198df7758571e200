import { useChatScope } from '../controller/chat-scope.ts'
import { useComposerWaitShown, useTurnReading } from './turn-reading.ts'
import { WorkingPill } from './working-pill.tsx'

/** What the engine says that it is doing. While it reads the prompt, or waits, others say so better. */
export function TurnStatusRow({ text }: { text: string }) {
  const { sessionId } = useChatScope()
  const isSaid = useComposerWaitShown(sessionId)
  const reading = useTurnReading(sessionId)
  if (isSaid || reading) return null
  return (
    <div data-testid="turn-status-row" className="mt-5">
      <WorkingPill testId="turn-status-text">{text}</WorkingPill>
    </div>
  )
}
