import { afterEach, beforeEach, expect, it } from 'vitest'
import type { NoteDelivery } from '../../src/shared/protocol/notes.ts'
import { startTestEngine, type TestClient, type TestEngine } from '../test-engine.ts'

const NOTES = '_marlo/unstable/notes/'

let engine: TestEngine
let client: TestClient
let from: string
let to: string
beforeEach(async () => {
  engine = await startTestEngine()
  client = await engine.connect()
  from = await chatNamed('Harvest')
  to = await chatNamed('Plan the beds')
})
afterEach(() => engine.stop())

async function chatNamed(title: string) {
  const { sessionId } = await client.request<{ sessionId: string }>('session/new', { cwd: engine.root })
  await client.call('_marlo/unstable/session/rename', { sessionId, title })
  return sessionId
}
const ask = (sessionId: string, text: string, marlo = {}, asker = client) =>
  asker.request('session/prompt', { sessionId, prompt: [{ type: 'text', text }], _meta: { marlo } })
const list = (sessionId: string) => client.call(`${NOTES}list`, { sessionId })
const offers = ({ heard }: TestClient) => heard.filter(({ method }) => method === `${NOTES}deliverDue`)

async function draft(word: string) {
  await ask(from, `#note:${word}`)
  return (await list(from)).drafts.at(-1)!
}
async function send(delivery: NoteDelivery) {
  const { id: noteId } = await draft('beds')
  await client.call(`${NOTES}send`, { sessionId: from, noteId, text: 'Carrots want sun.', delivery })
  return (await list(to)).inbox.at(-1)!
}
async function userMessageIds(sessionId: string) {
  const reader = await engine.connect()
  await reader.request('session/load', { sessionId, cwd: engine.root, mcpServers: [] })
  return reader.updates().flatMap((update) => (update.sessionUpdate === 'user_message_chunk' ? [update.messageId] : []))
}

it('finds the target chat of a note by words from its title, without sending the note', async () => {
  const plan = await chatNamed('Plan')
  await chatNamed('Water the beds')
  const cases = [
    ['the-chat-about-PLAN-beds', 'title_words', to, 0],
    ['plan', 'title_words', plan, 0],
    ['beds', 'ambiguous', undefined, 2],
    ['harvest', 'no_match', undefined, 0],
    ['the', 'no_match', undefined, 0],
  ] as const
  for (const [words, ...expected] of cases) {
    const { resolution, target, candidates } = await draft(words)
    expect([resolution, target?.sessionId, candidates.length], words).toEqual(expected)
  }
  expect((await list(to)).inbox).toEqual([])
})

it('offers a due note to every window that shows the chat, but delivers it only once', async () => {
  const [second, away] = [await engine.connect(), await engine.connect()]
  for (const each of [client, second, away]) await each.call(`${NOTES}showing`, { sessionId: to, showing: true })
  await away.call(`${NOTES}showing`, { sessionId: to, showing: false })
  const { id: noteId, messageId, prompt } = await send('steer_now')
  for (const each of [second, away]) await each.call(`${NOTES}list`, { sessionId: to })
  expect([client, second, away].map((each) => offers(each).length)).toEqual([1, 1, 0])

  const crossNote = { noteId, messageId }
  const running = ask(to, `${prompt} #hang`, { crossNote })
  await list(to)
  await expect(ask(to, prompt, { crossNote }, second)).rejects.toMatchObject({ data: { reason: 'turn_running' } })
  client.notify('session/cancel', { sessionId: to })
  await running
  await ask(to, prompt, { crossNote }, second)
  expect(await userMessageIds(to)).toEqual([messageId])
  expect((await list(from)).drafts[0]!.outcome).toMatchObject({ state: 'delivered', how: 'own_turn' })
})

it('returns a note to the inbox if the turn or the engine ends before the model reads it', async () => {
  const running = ask(to, '#hang')
  const { id: noteId, status, messageId } = await send('steer_now')
  expect(status).toBe('steering')
  client.notify('session/cancel', { sessionId: to })
  await running
  expect((await list(to)).inbox).toMatchObject([{ status: 'waiting', offerWhenIdle: false }])
  expect(await userMessageIds(to)).not.toContain(messageId)

  void ask(to, '#stubborn')
  await client.call(`${NOTES}inbox`, { sessionId: to, noteId, action: 'steer_this_turn' })
  engine = await engine.restart()
  client = await engine.connect()
  const { notesWaiting } = await client.call('_marlo/unstable/session_activity/get', {})
  expect(notesWaiting).toMatchObject([{ sessionId: to, count: 1, fromName: 'Harvest' }])
})

it('delivers a note with the next message, but not with a command or after it was dismissed', async () => {
  const [kept, dismissed] = [await send('leave_there'), await send('leave_there')]
  await client.call(`${NOTES}inbox`, { sessionId: to, noteId: kept.id, action: 'add_to_next_message' })
  await client.call(`${NOTES}inbox`, { sessionId: to, noteId: dismissed.id, action: 'dismiss' })
  await expect(ask(to, dismissed.prompt, { crossNote: { noteId: dismissed.id } })).rejects.toMatchObject({
    message: 'This note has already been dismissed.',
  })
  await ask(to, '/clear')
  await ask(to, 'Go on')
  expect(await userMessageIds(to)).toEqual([kept.messageId, expect.stringMatching(/^prompt_/)])
})

it('keeps notes from deleted chats, and doesn’t send notes to deleted chats', async () => {
  await chatNamed('Shed')
  const { id: noteId, target } = await draft('shed')
  await client.request('session/delete', { sessionId: target!.sessionId })
  expect((await list(from)).drafts).toMatchObject([{ resolution: 'no_match' }])
  await expect(
    client.call(`${NOTES}send`, { sessionId: from, noteId, text: 'Hello', delivery: 'leave_there' }),
  ).rejects.toMatchObject({ message: 'That chat has been deleted. Pick another.' })

  await send('leave_there')
  await client.request('session/delete', { sessionId: from })
  expect((await list(to)).inbox).toMatchObject([{ fromName: 'Harvest', status: 'waiting' }])
})
