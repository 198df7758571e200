import { useState } from 'react'
import { slugMachineName } from '../../../../../shared/nodes/pool-names.ts'
import { linkErrorText } from '../../../../serving/link/link-errors.ts'
import { readEngineSettings } from '../../../../serving/local-engine/engine-client.ts'
import { saveEngineSettings } from '../../../../serving/local-engine/save-engine-settings.ts'
import { READING, type Reading } from '../../../../serving/nodes/card/node-card-facts.ts'
import { newPoolDevice, newRemotePoolDevice } from '../../../../serving/pool/new-pool-device.ts'
import type { PoolDevice } from '../../../../serving/pool/pool-config.ts'
import { macsWithoutPoolDevice, type PoolMachine } from '../../../../serving/pool/pool-machines.ts'
import { useLocalModels } from '../use-local-engine.ts'
import { usePoolMachines } from '../use-pool-machines.ts'

export type EngineNodeForm = ReturnType<typeof useEngineNode>

/** The choices that make a device of a Mac's engine. Nothing is read before it `isShown`. */
export function useEngineNode({
  isShown,
  others,
  firstLabel,
  weight,
}: {
  isShown: boolean
  /** The devices that stay in the pool. */
  others: readonly PoolDevice[]
  firstLabel: string
  weight: number
}) {
  const { data, error } = usePoolMachines('dialog', isShown)
  const [machine, setMachine] = useState<PoolMachine | null>(null)
  const [label, setLabel] = useState(firstLabel)
  const [model, setModel] = useState<string | null>(null)
  const local = useLocalModels(isShown)

  const machines: Reading<PoolMachine[]> = data
    ? { kind: 'read', value: data }
    : error === undefined
      ? READING
      : { kind: 'failed', error: linkErrorText(error) }

  // Where Link cannot name the Macs, the node is this Mac's and the person names it.
  const isManual = machines.kind === 'failed'
  const isLocal = isManual || !!machine?.local
  const slug = isManual ? slugMachineName(label) : (machine?.machine ?? '')
  const made = (isLocal ? newPoolDevice : newRemotePoolDevice)(slug, model ?? '', weight)
  const duplicate = (slug && others.find(({ id }) => id === made.id)) || null
  const device = slug && model ? made : null

  /** This Mac's engine learns the name first, and forgets it again when the pool does not take the device. */
  async function commit(store: (device: PoolDevice) => Promise<void>) {
    if (!isLocal) return store(made)
    const before = await readEngineSettings()
    const after = { ...before, modelId: model, servedModelName: made.model_id }
    await saveEngineSettings(before, after)
    await store(made).catch(async (error) => {
      await saveEngineSettings(after, before).catch(() => {})
      throw error
    })
  }

  return {
    machines,
    freeMachines: machines.kind === 'read' ? macsWithoutPoolDevice(machines.value, others) : [],
    machine,
    setMachine,
    label,
    setLabel,
    local,
    model,
    setModel,
    alias: device?.model_id ?? null,
    duplicate,
    isComplete: !!device && !duplicate,
    commit,
  }
}
