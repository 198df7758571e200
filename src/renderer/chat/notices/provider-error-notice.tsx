import { useIntl } from 'react-intl'
import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import type { ProviderErrorInfo } from '../../../shared/protocol/engine-meta.ts'
import { type AnswerNoticeProps, answerNotice } from '../conversation/answer-notice.tsx'
import { answerBeforeProviderError } from './answer-ending.ts'
import { FailureNotice } from './failure-notice.tsx'
import { providerErrorMessages as messages } from './messages.ts'

function ProviderErrorNotice({ found: error, onRetry }: AnswerNoticeProps<ProviderErrorInfo>) {
  const { formatMessage } = useIntl()
  const { transient, said, detail } = error
  return (
    <FailureNotice
      name="provider-error"
      data-class={error.class}
      data-transient={String(transient)}
      headline={formatMessage(messages.headline, { class: error.class })}
      // What fails for good fails again.
      retry={transient && onRetry ? { label: formatMessage(messages.retry), onRetry } : undefined}
      details={{ label: formatMessage(messages.details), text: detail }}
      detailsTestId="provider-error-detail"
    >
      {said && <p data-testid="provider-error-said">{redactRelayTokens(said)}</p>}
      <p data-testid="provider-error-advice">{formatMessage(transient ? messages.transient : messages.permanent)}</p>
    </FailureNotice>
  )
}

export const providerErrorNotice = answerNotice(({ text, message }) => {
  const found = message.metadata.providerError
  return found && { answer: answerBeforeProviderError(text, found), found }
}, ProviderErrorNotice)
