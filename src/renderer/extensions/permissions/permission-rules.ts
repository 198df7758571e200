import type { ToolInfo, ToolPermission } from '../../../shared/protocol/tools.ts'
import { READING_RULE, TEXT_EDITOR } from '../../../shared/tool-name.ts'

interface RuleEntry {
  name: string
  type: string
  description?: string | null
  bundled?: boolean | null
  enabled: boolean
}

/** Stands for the engine's own tools. */
const PLATFORM: RuleEntry = { name: 'platform', type: 'builtin', description: 'platform', enabled: true }

const first = (a: boolean, b: boolean) => Number(b) - Number(a)

/** The extensions that are on, with the engine's own: built-in ones first, then those that come with Vesk. */
export const ruleEntries = (extensions: readonly RuleEntry[]): RuleEntry[] =>
  [...extensions.filter(({ enabled }) => enabled), PLATFORM].sort(
    (a, b) =>
      first(a.type === 'builtin', b.type === 'builtin') ||
      first(a.bundled === true, b.bundled === true) ||
      a.name.localeCompare(b.name),
  )

const UNLISTED_TOOLS = ['platform__read_resource', 'platform__list_resources']

export const listedTools = (tools: readonly ToolInfo[]) => tools.filter(({ name }) => !UNLISTED_TOOLS.includes(name))

export const firstSentence = (description: string) => /^[^.?!]+[.?!]/.exec(description)?.[0] ?? ''

/** By full tool name, in the order in which the person first chose. */
export type ChosenLevels = ReadonlyMap<string, ToolPermission>

/** Reading has the level of its editor until it has one of its own. */
export function levelOf(name: string, tools: readonly ToolInfo[], chosen: ChosenLevels): ToolPermission {
  const level = chosen.get(name) ?? tools.find((tool) => tool.name === name)?.permission
  return level ?? (name === READING_RULE ? levelOf(TEXT_EDITOR, tools, chosen) : 'ask_before')
}

export const hasChanges = (tools: readonly ToolInfo[], chosen: ChosenLevels) =>
  tools.some(({ name, permission }) => chosen.has(name) && chosen.get(name) !== permission)
