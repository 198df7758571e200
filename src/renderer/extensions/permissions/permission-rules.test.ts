import { expect, it } from 'vitest'
import type { ToolInfo } from '../../../shared/protocol/tools.ts'
import { firstSentence, hasChanges, ruleEntries } from './permission-rules.ts'

it('lists what is on: built-in extensions, then those that come with Vesk, then the rest', () => {
  const entries = ruleEntries([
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
  expect(hasChanges(tools, new Map([['a', 'never_allow']]))).toBe(false)
  expect(hasChanges(tools, new Map([['b', 'ask_before']]))).toBe(true)
})
