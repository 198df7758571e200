import { macNameByNodeId } from '../../serving/macs/mac.ts'
import { useMacsOptional } from '../../serving/macs/use-macs.ts'

/** Names a Mac by its node id. Where the Macs are not known, the id is its name. */
export function useMacNameOf(): (nodeId: string) => string {
  const macs = useMacsOptional()?.macs ?? []
  return (nodeId) => macNameByNodeId(macs, nodeId)
}
