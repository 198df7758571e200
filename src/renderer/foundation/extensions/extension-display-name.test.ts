import { expect, it } from 'vitest'
import type { ExtensionConfig } from '../../engine-client/extensions/extension-config.ts'
import { extensionDisplayName } from './extension-display-name.ts'

it.each([
  [{ type: 'builtin', name: 'computercontroller' }, 'Computer Controller'],
  [{ type: 'builtin', name: 'Auto Visualiser', display_name: null }, 'Auto Visualiser'],
  [{ type: 'platform', name: 'todo', display_name: 'to-do list' }, 'To Do list'],
  [{ type: 'platform', name: 'chat_recall' }, 'Chat Recall'],
  [{ type: 'stdio', name: 'my_tool-box', cmd: '' }, 'My Tool Box'],
] as [ExtensionConfig, string][])('shows the extension $name as $1', (extension, name) => {
  expect(extensionDisplayName(extension)).toBe(name)
})
