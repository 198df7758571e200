import { macNameByNodeId } from '../../serving/macs/mac.ts'
import { useOptionalMacs } from '../../serving/macs/use-macs.ts'

/** Returns a function that looks up the name of a Mac by its node id. Falls back to the id if the Macs aren't known. */
export function useMacNameLookup(): (nodeId: string) => string {
  const macs = useOptionalMacs()?.macs ?? []
  return (nodeId) => macNameByNodeId(macs, nodeId)
}
