import { isRecord } from '../../../shared/is-record.ts'
import { acpReadConfig, acpUpsertConfig } from '../../engine/configuration/config.ts'
import { tellChange } from '../../engine/reads/reads.ts'
import { inTurn } from '../../stores/in-turn.ts'
import type { SwarmPoolConfig } from './pool-config.ts'

const POOL_KEY = 'swarm'

/** The pool as it is stored, without the defaults. A pool that cannot be read fails: it is not an empty one. */
export async function readPool(): Promise<SwarmPoolConfig> {
  const pool = (await acpReadConfig(POOL_KEY)) ?? {}
  if (!isRecord(pool)) throw new Error('The swarm pool in the configuration could not be read.')
  return pool
}

/** The one queue of all that changes the pool, also from outside, as the cloud command does. Not to be nested. */
export const inPoolQueue = <T>(change: () => Promise<T>): Promise<T> =>
  inTurn('swarm-pool', change).finally(() => tellChange('pool'))

/** Reads the pool when its turn has come, and writes what `change` makes of it. A `change` that throws writes nothing. */
export const changePool = (change: (pool: SwarmPoolConfig) => SwarmPoolConfig): Promise<SwarmPoolConfig> =>
  inPoolQueue(async () => {
    const pool = change(await readPool())
    await acpUpsertConfig(POOL_KEY, pool)
    return pool
  })

export async function setPoolDeviceModel(deviceId: string, modelId: string): Promise<void> {
  const isMeant = (device: unknown): device is object => isRecord(device) && device.id === deviceId
  await changePool((pool) => {
    const devices: unknown[] = Array.isArray(pool.devices) ? pool.devices : []
    if (!devices.some(isMeant))
      throw new Error(`${deviceId} is no longer in the swarm pool — its model was not changed`)
    return { ...pool, devices: devices.map((device) => (isMeant(device) ? { ...device, model_id: modelId } : device)) }
  })
}
