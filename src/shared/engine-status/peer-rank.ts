/** A rank that this Mac serves for the split of another Mac, as its processes show it. */
export interface PeerRank {
  pid: number
  rank: number
  size: number
  modelId: string
  backend: string | null
  /** The short host name of the controlling Mac, else its address. */
  requester: string | null
  layers: { first: number; last: number } | null
}
