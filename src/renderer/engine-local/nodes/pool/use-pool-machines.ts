import { useRead } from '../../../engine/reads/use-read.ts'
import { readLinkNodes } from '../../../serving/link/link-client.ts'
import { poolMachines } from '../../../serving/pool/pool-machines.ts'

/**
 * The person's Macs as the pool names them. Without Link there are none to name, and this fails: the dialog has to tell,
 * also when the table has known them before.
 */
export const usePoolMachines = (shownIn: 'table' | 'dialog', isWanted = true) =>
  useRead(isWanted ? ['pool-machines', shownIn] : null, async () => poolMachines(await readLinkNodes()), {
    keepsEarlier: true,
  })
