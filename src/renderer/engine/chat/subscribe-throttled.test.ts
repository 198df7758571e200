import { expect, test, vi } from 'vitest'
import { chatSessionReader, chatSessionWriter } from './chat-session-store.ts'
import { subscribeThrottled } from './subscribe-throttled.ts'
import { buildUserMessage } from './user-message.ts'

test('many changes in a row are reported in a few steps, and the last one is not missed', () => {
  vi.useFakeTimers()
  const seen: (number | undefined)[] = []
  const leave = subscribeThrottled('a', () => void seen.push(chatSessionReader.getSnapshot('a')?.messages.length))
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
