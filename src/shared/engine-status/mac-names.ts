interface NamedPeer {
  peerComputerName?: string | null
  peerHostname?: string | null
  peer?: string | null
}

/** The name of the Mac in a route or peer record. */
export const peerDisplayName = (record: NamedPeer): string =>
  record.peerComputerName?.trim() || record.peerHostname || record.peer || ''
