// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { chatSessionReader, chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { buildUserMessage } from '../../engine/chat/user-message.ts'
import { sessionActions } from '../../engine/sessions/session-actions.ts'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import { chatOperations } from './chat-operations.ts'
import { firstSubmission } from './initial-message.ts'

const ID = 'chat'
const session = { id: ID, name: 'Chat', message_count: 0 } as SessionRecord
const payload = (msg: string) => ({ msg, images: [] })
const messages = () => chatSessionReader.getSnapshot(ID)!.messages
const { handleSubmit } = chatOperations(ID, {})
const submit = vi.spyOn(sessionActions, 'submitMessage')

beforeEach(() => {
  submit.mockReset().mockResolvedValue('submitted')
  chatSessionWriter.deleteSnapshot(ID)
  chatSessionWriter.finishSessionLoad(ID, session)
})

test('a prompt is taken or refused at once, and a refusal changes nothing', () => {
  expect(handleSubmit(payload(' '))).toBe(false)
  expect(handleSubmit(payload('Hello'))).toBe(true)
  expect(messages().map(({ content }) => content)).toEqual([[{ type: 'text', text: 'Hello' }]])

  for (const state of ['streaming', 'thinking', 'compacting', 'loadingConversation'] as const) {
    chatSessionWriter.setChatState(ID, state)
    expect(handleSubmit(payload('Too early')), state).toBe(false)
  }
  // A question waits for the person, but its turn still runs.
  chatSessionWriter.startPromptAttempt(ID, 'attempt')
  chatSessionWriter.setChatState(ID, 'waitingForUserInput')
  expect(handleSubmit(payload('Too early'))).toBe(false)
  chatSessionWriter.startPromptCancellation(ID, 'attempt')
  expect(handleSubmit(payload('Too early'))).toBe(false)
  expect(messages()).toHaveLength(1)
  expect(submit).toHaveBeenCalledTimes(1)
})

test('a conversation that the engine did not clear comes back', () => {
  const before = [buildUserMessage('One'), buildUserMessage('Two')]
  chatSessionWriter.setMessages(ID, before)
  expect(handleSubmit(payload(' /clear '))).toBe(true)
  expect(messages()).toEqual([])
  submit.mock.calls[0]![2].onFinish('Submit error: no')
  expect(messages().map(({ id }) => id)).toEqual(before.map(({ id }) => id))
})

const recipe = { parameters: [{ key: 'city' }] } as never
const initialMessage = payload('Hello')
const opened = { session, messages: [], chatState: 'idle' as const, canAutoSubmit: true, isToStart: false }

test.each([
  ['a new chat sends its message', { initialMessage }, 'Hello'],
  ['not before it is loaded', { initialMessage, session: undefined }, undefined],
  ['not before its recipe is trusted', { initialMessage, canAutoSubmit: false }, undefined],
  ['not before its recipe is filled in', { initialMessage, session: { ...session, recipe } }, undefined],
  [
    'a fork waits for the conversation',
    { initialMessage, isToStart: true, session: { ...session, message_count: 2 } },
    undefined,
  ],
  ['and then sends', { initialMessage, isToStart: true, messages: [buildUserMessage('Before')] }, 'Hello'],
  ['a chat with messages does not send again', { initialMessage, messages: [buildUserMessage('Before')] }, undefined],
  ['a chat that is to start sends its newest message', { isToStart: true }, ''],
])('%s', (_, changes, sent) => {
  expect(firstSubmission({ ...opened, ...changes })?.msg).toBe(sent)
})
