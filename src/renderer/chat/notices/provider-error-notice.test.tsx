// @vitest-environment happy-dom
import { cleanup, render } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { afterEach, expect, it } from 'vitest'
import type { ChatMessage } from '../../engine/chat/chat-message.ts'
import { providerErrorNotice } from './provider-error-notice.tsx'

afterEach(cleanup)

const SOON = 'This can pass on its own — send it again in a moment.'
it.each([
  ['is recommended after a temporary error', {}, false, SOON],
  ['is recommended if the provider asks to wait a minute', { retryAfterMs: 60_000 }, false, SOON],
  ['is not recommended if the provider asks to wait a quarter of an hour', { retryAfterMs: 951_000 }, false, undefined],
  ['is not recommended after tools have run', {}, true, undefined],
  [
    'is advised against while the cause remains',
    { transient: false },
    true,
    'Sending the same request again will fail the same way until its cause is fixed.',
  ],
])('sending a failed message again %s', (_what, more, hasWorked, advice) => {
  const providerError = { class: 'rate_limit', transient: true, said: 'Wait', detail: '429', ...more }
  const { draw } = providerErrorNotice({ message: { metadata: { providerError } } as ChatMessage, text: '' })!
  const notice = draw({ hasAnswer: false, isLive: true, hasWorked, onRetry: () => {} })
  const { queryByTestId } = render(<IntlProvider locale="en">{notice}</IntlProvider>)
  expect(queryByTestId('provider-error-advice')?.textContent).toBe(advice)
  expect(queryByTestId('provider-error-retry') !== null).toBe(providerError.transient)
})
