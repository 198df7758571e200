// @vitest-environment happy-dom
import { act, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { chatSessionWriter } from './chat-session-store.ts'
import { useChatSession } from './use-chat-session.ts'
import { buildUserMessage } from './user-message.ts'

let drawn = 0

function Chat({ id }: { id: string }) {
  drawn++
  return <p>{useChatSession(id)?.messages.length ?? 'none'}</p>
}

test('a flood of changes is drawn in a few steps, and its end is not missed', () => {
  vi.useFakeTimers()
  const { container, rerender } = render(<Chat id="a" />)
  expect(container.textContent).toBe('none')
  const messages = Array.from({ length: 300 }, (_, i) => buildUserMessage(`${i}`))
  for (let i = 1; i <= 300; i++)
    act(() => {
      chatSessionWriter.setMessages('a', messages.slice(0, i))
      vi.advanceTimersByTime(1)
    })
  act(() => void vi.advanceTimersByTime(40))
  expect(container.textContent).toBe('300')
  expect(drawn).toBeLessThan(30)

  rerender(<Chat id="b" />)
  expect(container.textContent).toBe('none')
  vi.useRealTimers()
})
