// @vitest-environment happy-dom
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { createStore } from '../../stores/create-store.ts'
import { ChatScopeContext, useFilteredMessages } from './chat-scope.ts'

it('keeps a filtered list of messages up to date by checking only the new messages', () => {
  const controller = createStore({ messages: [] as string[] })
  const isQuestion = vi.fn((message: unknown) => String(message).startsWith('q'))
  const { result } = renderHook(() => useFilteredMessages(isQuestion), {
    wrapper: ({ children }) => <ChatScopeContext value={{ controller } as never}>{children}</ChatScopeContext>,
  })
  const show = (words: string) => {
    act(() => controller.set({ messages: words.split(' ') }))
    return result.current
  }
  for (const words of ['q1 a1 q2 a2', 'q1 a1', 'q1 a1 q3', 'q0 a1 q3', 'a0', 'q1 a1 q2 a2'])
    expect(show(words)).toEqual(words.match(/q\d/g) ?? [])

  const before = result.current
  isQuestion.mockClear()
  expect(show('q1 a1 q2 a3')).toBe(before)
  expect(isQuestion.mock.calls.map(([message]) => message)).toEqual(['a2', 'a3'])
})
