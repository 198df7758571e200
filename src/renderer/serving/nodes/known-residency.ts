import type { NodesResidency } from '../../../shared/protocol/nodes.ts'
import { createStore } from '../../stores/create-store.ts'

/** What others have read; listening asks nothing. The engine starts routes and splits for nodes without a page's call. */
export const knownResidency = createStore<NodesResidency | null>(null)
