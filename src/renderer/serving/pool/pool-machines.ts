import { slugMachineName } from '../../../shared/nodes/pool-names.ts'
import type { LinkNodeRecord, LinkNodes } from '../../../shared/protocol/link.ts'
import { macDisplayName } from '../macs/mac.ts'
import { MLX_SIDECAR, type PoolDevice } from './pool-config.ts'

/** A Mac as the pool knows it. */
export interface PoolMachine {
  /** The first of its `names`. */
  machine: string
  name: string
  local: boolean
  /** The slugs of the Mac's name and of its host name. A device may refer to either. */
  names: string[]
}

function toPoolMachines(node: LinkNodeRecord, local: boolean): PoolMachine[] {
  const name = macDisplayName(node)
  const names = [...new Set([name, node.hostname ?? ''].map(slugMachineName))].filter(Boolean)
  return names[0] ? [{ machine: names[0], name, local, names }] : []
}

export const poolMachines = (roster: LinkNodes): PoolMachine[] => [
  ...toPoolMachines(roster.self, true),
  ...(roster.peers ?? []).flatMap((peer) => toPoolMachines(peer, false)),
]

type Seated = Pick<PoolDevice, 'engine' | 'host'>

export function findMachineOfDevice({ engine, host }: Seated, machines: readonly PoolMachine[]): PoolMachine | null {
  if (engine !== MLX_SIDECAR) return null
  return machines.find(({ local, names }) => (host ? names.includes(host) : local)) ?? null
}

export const macsWithoutPoolDevice = (machines: readonly PoolMachine[], devices: readonly Seated[]) =>
  machines.filter((machine) => !devices.some((device) => findMachineOfDevice(device, machines) === machine))
