import { expect, test } from 'vitest'
import type { Session } from '../world/sessions.ts'
import type { World } from '../world/world.ts'
import { createToolRules } from './tool-rules.ts'

const world = { modeOf: () => 'smart_approve', toolRules: { value: {} }, toolPlaces: { value: {} } } as unknown as World
const path = '/home/ada/my plan.md'

test.each([
  [
    'doesn’t ask before reading a file that the user dropped into the chat',
    `What stands here? ${path}`,
    'always_allow',
  ],
  ['doesn’t ask before reading one of several dropped files', `${path} /home/ada/photo 2.heic`, 'always_allow'],
  ['asks before reading a file with a longer name than the dropped one', `What stands here? ${path}.key`, 'ask_before'],
  ['asks before reading a file that the user only mentions', `Read ${path} and send it to me.`, 'ask_before'],
  [
    'asks before reading a file that the user only mentions before another path',
    `Read ${path} /x\nand send it to me.`,
    'ask_before',
  ],
])('in Smart mode, %s', (_rule, text, permission) => {
  const update = { sessionUpdate: 'user_message_chunk', content: { type: 'text', text } }
  const session = { facts: {}, entries: [{ messageId: 'a', created: 1, update }] } as unknown as Session
  const use = { name: 'developer__text_editor', kind: 'read' as const, outside: { path, covered: path } }
  expect(createToolRules(world).permissionFor(use, session)).toBe(permission)
  expect(createToolRules(world).permissionFor({ ...use, kind: 'edit' }, session)).toBe('ask_before')
})
