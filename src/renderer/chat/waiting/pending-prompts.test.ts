import { expect, test } from 'vitest'
import { LOADING, RESTING } from '../../engine-client/chat/chat-phase.ts'
import type { ChatSessionSnapshot } from '../../engine-client/chat/chat-session-store.ts'
import { buildUserMessage } from '../../engine-client/chat/user-message.ts'
import { type PendingPrompt, splitUnsentPrompts } from './pending-prompts.ts'

const running = { phase: { kind: 'answering', turn: { attemptId: 'a', questions: [] } } } as const
const loading = { session: undefined, phase: LOADING }

const rewrites = { said: 'Go off', saidBefore: 0 }

test.each<
  [string, Partial<PendingPrompt>, Partial<ChatSessionSnapshot>, string[], 'waits' | 'gone' | 'unsent' | 'rewritten']
>([
  ['is pending right after it was sent', {}, running, ['Go on'], 'waits'],
  ['is delivered once the engine responds', {}, { ...running, activeRunId: 'r' }, ['Go on'], 'gone'],
  ['is delivered once its turn has ended', {}, {}, ['Go on'], 'gone'],
  [
    'is pending while it is being added to a running turn',
    { isSteered: true },
    { ...running, activeRunId: 'r' },
    [],
    'waits',
  ],
  ['from another window is pending while the chat is loading', { isLeftBehind: true }, loading, [], 'waits'],
  ['from another window is delivered if the chat contains it', { isLeftBehind: true }, {}, ['Go on'], 'gone'],
  ['from another window is unsent if the chat lacks it', { isLeftBehind: true }, {}, ['Something else'], 'unsent'],
  [
    'is delivered if the chat contains the same text twice',
    { isLeftBehind: true, saidBefore: 1 },
    {},
    ['Go on', 'Go on'],
    'gone',
  ],
  [
    'is unsent if the chat contains only an earlier copy',
    { isLeftBehind: true, saidBefore: 1 },
    {},
    ['Go on'],
    'unsent',
  ],
  [
    'is pending while the message that it replaces is being removed',
    { rewrites },
    { phase: { kind: 'cutting' } },
    ['Go off'],
    'waits',
  ],
  ['is pending while the chat is being forked for it', { rewrites, isForked: true }, {}, ['Go off'], 'waits'],
  ['is delivered if it replaced the earlier version', { isLeftBehind: true, rewrites }, {}, ['Go on'], 'gone'],
  [
    'becomes an unsaved edit again if the chat still contains the earlier version',
    { isLeftBehind: true, rewrites },
    {},
    ['Go off'],
    'rewritten',
  ],
  [
    'is unsent if the earlier version was removed, but the new version is missing',
    { isLeftBehind: true, rewrites },
    {},
    ['Something else'],
    'unsent',
  ],
])('a prompt %s', (_, facts, news, said, expected) => {
  const prompt = { msg: 'Go on', images: [], saidBefore: 0, ...facts }
  const chat = {
    session: {},
    phase: RESTING,
    messages: said.map((text) => buildUserMessage(text)),
    activeRunId: null,
    ...news,
  } as ChatSessionSnapshot
  const { underWay, unsent, rewritten } = splitUnsentPrompts([prompt], chat)
  const found = { waits: underWay, unsent, rewritten }
  expect(Object.entries(found).flatMap(([name, prompts]) => prompts.map(() => name))).toEqual(
    expected === 'gone' ? [] : [expected],
  )
})
