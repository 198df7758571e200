import type { ToolRules } from '../turns/turn.ts'
import type { World } from './world.ts'

/** No mode is "auto". But a file that cannot be read may well name one. */
function modeOf(world: World): unknown {
  const mode = world.setting('MARLO_MODE') ?? ''
  if (mode !== '') return mode
  return world.config.problem ? 'approve' : 'auto'
}

/** What may run without asking: the person's rule for the tool, else the mode. */
export const toolRules = (world: World): ToolRules => ({
  permissionFor: ({ name, kind, isOutside }) => {
    const rule = world.toolRules.value[name]
    // Who allowed a tool for good thought of this chat's files.
    if (rule && !(isOutside && rule === 'always_allow')) return rule
    const looksOnly = kind === 'read' || kind === 'search'
    switch (modeOf(world)) {
      case 'auto':
        return 'always_allow'
      case 'chat':
        return 'never_allow'
      case 'smart_approve':
        return looksOnly && !isOutside ? 'always_allow' : 'ask_before'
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
