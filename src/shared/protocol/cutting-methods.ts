/** Each of these starts, stops or swaps a model, and so can cut somebody's answer. Only pages ask for them, with a leave. */
export type CuttingMethod =
  | '_marlo/unstable/mlxEngine/mount'
  | '_marlo/unstable/mlxEngine/unmount'
  | '_marlo/unstable/mlxEngine/distributedStart'
  | '_marlo/unstable/mlxEngine/distributedStop'
  | '_marlo/unstable/mlxEngine/remoteSingleStart'
  | '_marlo/unstable/mlxEngine/remoteSingleStop'
  | '_marlo/unstable/nodes/ensureServing'
