import type { ToolRules } from '../turns/tool-call.ts'
import { hasNewAddress } from './new-addresses.ts'
import type { World } from './world.ts'

/** What may run without asking: the person's rule for the tool, else the mode. Where one only talks, nothing. */
export const toolRules = (world: World): ToolRules => ({
  permissionFor: ({ name, kind, isOutside, isForeign, input }, session) => {
    const mode = world.modeOf(session)
    if (mode === 'chat') return 'never_allow'
    const rule = world.toolRules.value[name]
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
  remember: (tool, permission) => {
    world.toolRules.value[tool] = permission
    world.toolRules.changed()
  },
})
