import { expect, test } from 'vitest'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import type { FirstMessage } from './first-message.ts'
import { decideFirstMessageAction } from './first-step.ts'

const initialMessage = { msg: 'Rain in {{ city }}?', images: [] }
const recipe = { prompt: 'Weather', parameters: [{ key: 'city' }] } as never
const filled = { recipe, user_recipe_values: { city: 'Oslo' } }
const said = { message_count: 2 }

test.each<[string, FirstMessage, Partial<SessionRecord>, boolean, string]>([
  ['a new chat sends its message', { initialMessage }, {}, false, 'send Rain in {{ city }}?'],
  ['not before its recipe is trusted', { initialMessage }, filled, false, 'await-trust'],
  ['not before its recipe is filled in', { initialMessage }, { recipe }, true, 'await-parameters'],
  ['and then with the values', { initialMessage }, filled, true, 'send Rain in Oslo?'],
  ['a schedule asks nobody', { initialMessage }, { ...filled, session_type: 'scheduled' }, false, 'send Rain in Oslo?'],
  [
    'what waits in the box has the values too',
    { initialMessage, noAutoSubmit: true },
    filled,
    false,
    'put Rain in Oslo?',
  ],
  ['a chat with messages does not send again', { initialMessage }, said, true, 'drop'],
  ['a fork does', { initialMessage, isToStart: true }, said, true, 'send Rain in {{ city }}?'],
  ['a chat that is to start sends its newest message', { isToStart: true }, said, true, 'send '],
  ['if it has one', { isToStart: true }, {}, true, 'drop'],
])('%s', (_, first, facts, isRecipeTrusted, expected) => {
  const session = { message_count: 0, ...facts } as SessionRecord
  const step = decideFirstMessageAction(first, { session, hasMessages: session.message_count > 0, isRecipeTrusted })
  expect('message' in step ? `${step.do} ${step.message.msg}` : step.do).toBe(expected)
})
