import { poolDeviceId, poolModelId, slugMachineName } from '../../../shared/nodes/pool-names.ts'
import { MLX_SIDECAR, type PoolDevice } from './pool-config.ts'

export const createPoolDevice = (macName: string, modelId: string, weight: number): PoolDevice => ({
  id: poolDeviceId(macName),
  model_id: poolModelId(macName, modelId),
  weight,
  enabled: true,
  instances: 1,
  engine: MLX_SIDECAR,
})

export const createRemotePoolDevice = (macName: string, modelId: string, weight: number): PoolDevice => ({
  ...createPoolDevice(macName, modelId, weight),
  host: slugMachineName(macName),
})
