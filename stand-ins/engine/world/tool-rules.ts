import type { ToolRules } from '../turns/turn.ts'
import type { World } from './world.ts'

/** What may run without asking: the person's rule for the tool, else the mode. */
export const toolRules = (world: World): ToolRules => ({
  permissionFor: ({ name, kind, isOutside }) => {
    const rule = world.toolRules.value[name]
    // Who allowed a tool for good thought of this chat's files.
    if (rule && !(isOutside && rule === 'always_allow')) return rule
    const looksOnly = kind === 'read' || kind === 'search'
    switch (world.setting('MARLO_MODE')) {
      case 'chat':
        return 'never_allow'
      case 'approve':
        return 'ask_before'
      case 'smart_approve':
        return looksOnly && !isOutside ? 'always_allow' : 'ask_before'
      default:
        return 'always_allow'
    }
  },
  remember: (tool, permission) => {
    world.toolRules.value[tool] = permission
    world.toolRules.changed()
  },
})
