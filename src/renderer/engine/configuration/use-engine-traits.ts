import { readEngineTraits } from '../connection/read-engine-traits.ts'
import { useRead } from '../reads/use-read.ts'

/** What the engine says of itself; another engine, after a new start, may say something else. */
export const useEngineTraits = () => useRead(['engine-traits'], readEngineTraits).data
