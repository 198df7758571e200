// @vitest-environment happy-dom
import { act, cleanup, render } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { afterEach, expect, test } from 'vitest'
import { ERROR_PREFIX, LINK_RELAY_FAILED_PREFIX } from '../../../shared/engine-phrases.ts'
import type { ChatMessage } from '../../engine-client/chat/chat-message.ts'
import { storeRemoteServing } from '../../serving/remote/remote-serving-store.ts'
import { linkDropNotice } from './link-drop-notice.tsx'

afterEach(cleanup)

function showDropOf(peer: string) {
  const text = `${ERROR_PREFIX}${LINK_RELAY_FAILED_PREFIX}Link peer '${peer}' lost this request in flight`
  const { draw } = linkDropNotice({ message: { id: `answer-of-${peer}` } as ChatMessage, text })!
  return render(<IntlProvider locale="en">{draw({ hasAnswer: false, isLive: true, hasWorked: false })}</IntlProvider>)
    .container
}

test('names the Mac that dropped a response, even after the connection was closed', () => {
  const [served, other] = [showDropOf('n2'), showDropOf('n3')]
  act(() => void storeRemoteServing({ state: 'reconnecting', peer: 'n2', peerComputerName: 'Studio' }))
  expect(served.textContent).toContain('Studio')
  expect(other.textContent).not.toContain('Studio')
  act(() => void storeRemoteServing({ state: 'off' }))
  expect(showDropOf('n2').textContent).toContain('Studio')
})
