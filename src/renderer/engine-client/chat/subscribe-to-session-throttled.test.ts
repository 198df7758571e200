import { expect, test, vi } from 'vitest'
import { chatSessionReader, chatSessionWriter } from './chat-session-store.ts'
import { subscribeToSessionThrottled } from './subscribe-to-session-throttled.ts'
import { buildUserMessage } from './user-message.ts'

test('combines many changes of a session into a few updates, and includes the last change', () => {
  vi.useFakeTimers()
  const seen: (number | undefined)[] = []
  const leave = subscribeToSessionThrottled(
    'a',
    () => void seen.push(chatSessionReader.getSnapshot('a')?.messages.length),
  )
  const messages = Array.from({ length: 300 }, (_, i) => buildUserMessage(`${i}`))
  for (let i = 1; i <= 300; i++) {
    chatSessionWriter.setMessages('a', messages.slice(0, i))
    vi.advanceTimersByTime(1)
  }
  vi.advanceTimersByTime(40)
  expect(seen.at(-1)).toBe(300)
  expect(seen.length).toBeLessThan(30)
  leave()
  vi.useRealTimers()
})
