import { lazy, Suspense } from 'react'
import { answerNotice } from '../../conversation/answer-notice.tsx'
import { parseNoNodeRows } from './no-node-rows.ts'

// Few chats ever need it, and it brings the pool's rules along.
const NoNodeCard = lazy(() => import('./no-node-card.tsx'))

export const noNodeNotice = answerNotice(
  ({ text }) => {
    const parsed = parseNoNodeRows(text)
    return parsed && { answer: parsed.answer, found: parsed.rows }
  },
  (props) => (
    <Suspense>
      <NoNodeCard {...props} />
    </Suspense>
  ),
)
