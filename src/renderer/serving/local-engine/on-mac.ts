/** The Link node id of the Mac that a call is about; without one it is this Mac. */
export type MacNodeId = string | null | undefined

export const onMac = (nodeId: MacNodeId) => (nodeId ? { nodeId } : {})
