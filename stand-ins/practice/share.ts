import type { Play } from '../engine/engine.ts'
import type { World } from '../engine/world/world.ts'
import type { Home } from './home.ts'

/** What one subject adds to the practice world. */
export interface Share {
  /** A world remembers by it what it has been given. */
  name: string
  /** Puts files, settings and chats into the home folder, once for each world and before Vesk starts. */
  furnish?: (home: Home, world: World) => unknown
  /** Count it up when `furnish` changes: whoever has a world of before is told to reset it. */
  edition?: number
  /** What the engine plays. It is called at each start of the engine. */
  play?: Play
  /** The folder under `out/` of another build of the main process, which this world starts. */
  main?: string
}
