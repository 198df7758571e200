import type { NodesResidency } from '../../../shared/protocol/nodes.ts'
import { createStore } from '../../stores/create-store.ts'

/**
 * Which nodes are loaded, as last read by any component. Subscribing sends no requests. This includes the routes and
 * splits that the engine has started for a node without a call from a page.
 */
export const knownResidency = createStore<NodesResidency | null>(null)
