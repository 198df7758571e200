import RotateCcw from 'lucide-react/icons/rotate-ccw'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import { radii } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { MarkdownContent } from '../../foundation/markdown/markdown-content.tsx'
import { type AnswerNoticeProps, answerNotice } from '../conversation/answer-notice.tsx'
import { type NetworkCut, parseNetworkCut } from './answer-ending.ts'
import { providerErrorMessages as messages } from './messages.ts'

/** The connection to a model that is split across several Macs broke, and nobody knows which of them was at fault. */
function NetworkCutNotice({ found: { raw }, onRetry }: AnswerNoticeProps<NetworkCut>) {
  const { formatMessage } = useIntl()
  return (
    <div
      role="alert"
      className={cn('flex items-start gap-3 border border-qv-err-solid bg-qv-surface p-3.5', radii.card)}
    >
      <div data-testid="network-cut-raw" className="min-w-0 flex-1">
        <MarkdownContent content={raw} />
      </div>
      {onRetry && (
        <Button variant="primary" icon={<RotateCcw />} onClick={onRetry}>
          {formatMessage(messages.retry)}
        </Button>
      )}
    </div>
  )
}

export const networkCutNotice = answerNotice(({ text, split }) => {
  const found = split && parseNetworkCut(text)
  return found && { answer: found.answer, found }
}, NetworkCutNotice)
