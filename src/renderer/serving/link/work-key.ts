import type { WorkRef } from '../../../shared/protocol/controller.ts'

/** Two works are the same work exactly when their keys are equal. */
export const workKey = ({ owner_node_id, kind, work_id }: WorkRef) => `${owner_node_id}/${kind}/${work_id}`
