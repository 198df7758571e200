import type { World } from './world.ts'

/** A small HTML application that a chat built or a person brought. */
interface App {
  name: string
  uri: string
  description: string
  mcpServers: string[]
  text: string
}

export const appsOf = (world: World) => world.part<{ apps: App[] }>('apps', () => ({ apps: [] }))
