import { lazy, Suspense } from 'react'
import { type AnswerNoticeProps, createAnswerNotice } from '../../conversation/answer-notice.tsx'
import { parseToolBounds, type ToolBounds } from './tool-bounds.ts'

const ToolBoundsCard = lazy(() => import('./tool-bounds-card.tsx'))

const ToolBoundsNotice = (props: AnswerNoticeProps<ToolBounds>) => (
  <Suspense>
    <ToolBoundsCard {...props} />
  </Suspense>
)

/** Replaces the whole message with a notice if a local engine has refused the chat's tools. */
export const toolBoundsNotice = createAnswerNotice(({ text, message }) => {
  const found = parseToolBounds(text)
  return found && message.content.every(({ type }) => type === 'text') ? { answer: '', found } : undefined
}, ToolBoundsNotice)
