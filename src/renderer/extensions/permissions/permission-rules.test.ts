import { expect, it } from 'vitest'
import type { ToolInfo } from '../../../shared/protocol/tools.ts'
import { TEXT_EDITOR, TEXT_EDITOR_VIEW_RULE } from '../../../shared/tool-name.ts'
import {
  type ChosenLevels,
  firstSentence,
  hasUnsavedLevels,
  listPermissionRuleEntries,
  permissionLevelOf,
  rulesToSave,
} from './permission-rules.ts'

it('lists what is on: built-in extensions, then those that come with Vesk, then the rest', () => {
  const entries = listPermissionRuleEntries([
    { name: 'alpha', type: 'stdio', enabled: true },
    { name: 'zeta', type: 'stdio', bundled: true, enabled: true },
    { name: 'tutorial', type: 'builtin', enabled: true },
    { name: 'memory', type: 'builtin', enabled: false },
    { name: 'developer', type: 'builtin', enabled: true },
  ])
  expect(entries.map(({ name }) => name)).toEqual(['developer', 'platform', 'tutorial', 'zeta', 'alpha'])
})

it.each([
  ['Runs a command.\nAnd more.', 'Runs a command.'],
  ['Two\nlines? Yes', 'Two\nlines?'],
  ['No ending', ''],
  ['.hidden files.', ''],
])('describes a tool of %j as %j', (description, line) => expect(firstSentence(description)).toBe(line))

it('a level that is chosen back is no change, but asking for a tool without a rule is one', () => {
  const tools = [{ name: 'a', permission: 'never_allow' }, { name: 'b' }] as ToolInfo[]
  expect(hasUnsavedLevels(tools, new Map([['a', 'never_allow']]))).toBe(false)
  expect(hasUnsavedLevels(tools, new Map([['b', 'ask_before']]))).toBe(true)
})

it.each<[string, ChosenLevels, string?]>([
  ['always_allow', new Map()],
  ['ask_before', new Map([[TEXT_EDITOR, 'ask_before']])],
  [
    'never_allow',
    new Map([
      [TEXT_EDITOR, 'ask_before'],
      [TEXT_EDITOR_VIEW_RULE, 'never_allow'],
    ]),
  ],
  ['always_allow', new Map([[TEXT_EDITOR, 'ask_before']]), 'always_allow'],
])('reading is at %s, since it follows its editor until it has a level of its own', (level, chosen, own) => {
  const tools = [
    { name: TEXT_EDITOR, permission: 'always_allow' },
    { name: TEXT_EDITOR_VIEW_RULE, permission: own },
  ] as ToolInfo[]
  expect(permissionLevelOf(TEXT_EDITOR_VIEW_RULE, tools, chosen)).toBe(level)
})

it('a rule for a place is saved for that place, and leaves the one of its tool alone', () => {
  const place = '/home/ada/src/__tests__/'
  const tools = [
    { name: TEXT_EDITOR, permission: 'ask_before' },
    { name: TEXT_EDITOR, permission: 'always_allow', place },
  ] as ToolInfo[]
  const chosen: ChosenLevels = new Map([[TEXT_EDITOR + place, 'ask_before']])
  expect([permissionLevelOf(TEXT_EDITOR, tools, chosen), hasUnsavedLevels(tools, chosen)]).toEqual(['ask_before', true])
  expect(rulesToSave(tools, chosen)).toEqual([{ toolName: TEXT_EDITOR, permission: 'ask_before', place }])
})
