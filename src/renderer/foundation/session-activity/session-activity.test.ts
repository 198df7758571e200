import { createIntl } from 'react-intl'
import { expect, test } from 'vitest'
import type { LoopStatus } from '../../../shared/protocol/loops.ts'
import { activeNowDetail, firstSentenceOfQuestion, needsYouCountText } from './activity-texts.ts'
import { loopingPillText } from './looping-pill-text.ts'

const intl = createIntl({ locale: 'en', timeZone: 'UTC' })
const row = { sessionId: 's', sessionName: '', workingDir: '', needsYou: 0, notesWaiting: 0 }

test.each([
  ['Which one? I need to know.', 'Which one?'],
  ['Take it; leave it', 'Take it'],
  ['Use 2.5 GB\r\nor more?', 'Use 2.5 GB'],
  ['  No   mark  here', 'No mark here'],
  [`${'a'.repeat(600)}. b`, 'a'.repeat(600)],
])('the first sentence of $0 is $1', (question, sentence) => expect(firstSentenceOfQuestion(question)).toBe(sentence))

test.each([
  ['shows when an active chat started to respond', { runningSince: '2025-01-01T09:05:00Z' }, '', 'started 09:05 AM'],
  [
    'shows the project of an active chat, and how many notes from other chats are waiting',
    { needsYou: 1, notesWaiting: 2 },
    'api',
    'api · waiting for your answer · 2 notes waiting',
  ],
  [
    'shows since when an active chat has been waiting for an answer',
    { needsYou: 1, waitingSince: '2025-01-01T09:05:00Z', runningSince: '1' },
    'api',
    'api · waiting for your answer since 09:05 AM',
  ],
])('%s', (_, facts, folder, text) => {
  expect(activeNowDetail(intl, { ...row, ...facts }, folder).replace(/\s/g, ' ')).toBe(text)
})

test.each([
  [2, 2, '2 need you'],
  [3, 2, '3 questions in 2 chats'],
])('describes %i questions in %i chats as "%s"', (questions, chats, text) =>
  expect(needsYouCountText(intl, questions, chats)).toBe(text),
)

test.each<[string, LoopStatus | undefined, string | undefined, string | undefined, string | undefined]>([
  ['no status for a chat without a loop', undefined, undefined, undefined, undefined],
  ['no status for an ended loop', 'ended', undefined, undefined, undefined],
  ['"Loop unreadable" for an unreadable loop', 'ended', undefined, 'No such file', 'Loop unreadable err'],
  ['"Looping" for a waiting loop', 'waiting', undefined, undefined, 'Looping accent'],
  ['the time of the next run for a waiting loop', 'waiting', '2025-01-01T09:05:00Z', undefined, 'Next 9:05 AM accent'],
  ['"Looping" for a waiting loop with an invalid time', 'waiting', 'soon', undefined, 'Looping accent'],
  ['"Paused" for a paused loop', 'paused', undefined, undefined, 'Paused stopped'],
])('shows %s', (_, status, next, error, expected) => {
  const pill = loopingPillText(intl, status, next, error)
  expect(pill && `${pill.text} ${pill.tone}`.replace(/\s/g, ' ')).toBe(expected)
})
