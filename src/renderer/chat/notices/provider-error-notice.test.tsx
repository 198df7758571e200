// @vitest-environment happy-dom
import { cleanup, render } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { afterEach, expect, it } from 'vitest'
import type { ChatMessage } from '../../engine-client/chat/chat-message.ts'
import { providerErrorNotice } from './provider-error-notice.tsx'

afterEach(cleanup)

const SOON = 'This can pass on its own — send it again in a moment.'
it.each([
  ['recommends sending the message again after a temporary error', {}, false, SOON],
  ['recommends sending the message again if the provider asks to wait a minute', { retryAfterMs: 60_000 }, false, SOON],
  ['gives no advice if the provider asks to wait a quarter of an hour', { retryAfterMs: 951_000 }, false, undefined],
  ['gives no advice after tools have run', {}, true, undefined],
  [
    'warns that the message will fail again until the cause is fixed',
    { transient: false },
    true,
    'Sending the same request again will fail the same way until its cause is fixed.',
  ],
])('the notice about an error of the provider %s', (_what, more, hasWorked, advice) => {
  const providerError = { class: 'rate_limit', transient: true, said: 'Wait', detail: '429', ...more }
  const { draw } = providerErrorNotice({ message: { metadata: { providerError } } as ChatMessage, text: '' })!
  const notice = draw({ hasAnswer: false, isLive: true, hasWorked, onRetry: () => {} })
  const { queryByTestId } = render(<IntlProvider locale="en">{notice}</IntlProvider>)
  expect(queryByTestId('provider-error-advice')?.textContent).toBe(advice)
  expect(queryByTestId('provider-error-retry') !== null).toBe(providerError.transient)
})
