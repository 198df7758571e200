import { MarkdownContent } from '../../foundation/markdown/markdown-content.tsx'
import type { AnswerNoticeProps } from '../conversation/answer-notices.ts'
import type { NetworkCut } from './answer-ending.ts'

/** The connection to a model that is split across several Macs broke, and nobody knows which of them was at fault. */
export const NetworkCutNotice = ({ found: { raw } }: AnswerNoticeProps<NetworkCut>) => (
  <div data-testid="network-cut-raw">
    <MarkdownContent content={raw} />
  </div>
)
