import type { McpAppEntry } from './channels.ts'

/** An app that Vesk itself offered once. Lists that were stored then still name it. */
export const isRetiredChatApp = ({ mcpServers, uri, name, description, width, height, resizable }: McpAppEntry) =>
  Boolean(mcpServers?.includes('apps')) &&
  uri === 'ui://apps/chat' &&
  name === 'chat' &&
  description === 'Simple Chat UI' &&
  width === 400 &&
  height === 500 &&
  resizable === true
