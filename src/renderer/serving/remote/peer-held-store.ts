import { createStore } from '../../stores/create-store.ts'

/** A Mac that served this one and still has the model in its memory. `detail` is why it did not let go. */
export type PeerHeldState = { peerNodeId: string; peerName: string } & (
  | { phase: 'asking' }
  | { phase: 'held'; detail: string }
)

export const peerHeldStore = createStore<PeerHeldState | null>(null)

export const dismissPeerHeld = () => peerHeldStore.set(null)
