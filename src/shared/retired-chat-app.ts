import type { McpAppEntry } from './channels.ts'

/** Recognizes a chat app that used to come with Vesk. Lists of apps that were saved back then still contain it. */
export const isRetiredChatApp = ({ mcpServers, uri, name, description, width, height, resizable }: McpAppEntry) =>
  Boolean(mcpServers?.includes('apps')) &&
  uri === 'ui://apps/chat' &&
  name === 'chat' &&
  description === 'Simple Chat UI' &&
  width === 400 &&
  height === 500 &&
  resizable === true
