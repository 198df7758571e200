import { readEngineTraits } from '../connection/read-engine-traits.ts'
import { useRead } from '../reads/use-read.ts'

/** What the engine reports about itself. This can change when another engine is started. */
export const useEngineTraits = () => useRead(['engine-traits'], readEngineTraits).data
