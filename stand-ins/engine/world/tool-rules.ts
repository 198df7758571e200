import type { ToolRules, ToolUse } from '../turns/tool-call.ts'
import { hasNewAddress } from './new-addresses.ts'
import type { World } from './world.ts'

/** What the person has said about such calls, or else about the tool: who lets it change files lets it read them. */
export const ruleFor = ({ toolRules: { value } }: World, { name, rule = name }: Pick<ToolUse, 'name' | 'rule'>) =>
  value[rule] ?? value[name]

/** What may run without asking: the person's rule for the tool, else the mode. Where one only talks, nothing. */
export const toolRules = (world: World): ToolRules => ({
  permissionFor: (use, session) => {
    const { kind, isOutside, isForeign, input } = use
    const mode = world.modeOf(session)
    if (mode === 'chat') return 'never_allow'
    const rule = ruleFor(world, use)
    // Who allowed a tool for good thought of this chat's files.
    if (rule && !(isOutside && rule === 'always_allow')) return rule
    const looksOnly = kind === 'read' || kind === 'search' || kind === 'fetch'
    switch (mode) {
      case 'auto':
        return 'always_allow'
      case 'smart_approve':
        if (!looksOnly || isOutside) return 'ask_before'
        // Whoever opens an address sends it, with all that stands in it.
        return isForeign && hasNewAddress(world, session, input) ? 'ask_before' : 'always_allow'
      // "approve", and whatever was meant by a mode that is not known.
      default:
        return 'ask_before'
    }
  },
  remember: (rule, permission) => {
    world.toolRules.value[rule] = permission
    world.toolRules.changed()
  },
})
