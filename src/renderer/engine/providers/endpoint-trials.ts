import type { ProviderListEntry } from '../../../shared/protocol/providers.ts'
import { holdSharedLock } from '../../stores/hold-shared-lock.ts'
import { readStored, writeStored } from '../../stores/page-storage.ts'
import type { EngineClient } from '../connection/engine-client.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import { type CustomProviderForm, toCustomProviderRequest } from './custom-provider.ts'

/*
 * Only the engine can ask an endpoint for its models, and only one that it has stored. So what a person tries is stored
 * apart from what works, under a name by which no screen lists it. A window that ends in the midst of a trial leaves it
 * behind with its key; whoever reads the list of providers next removes it.
 */
const NAME = 'Vesk connection test'
const OWNER_KEY = 'marlo.endpointTrials.owner'

export const isTrial = ({ providerName }: Pick<ProviderListEntry, 'providerName'>) =>
  providerName.startsWith(`${NAME} `)

/** Others may use the same engine from elsewhere, and their locks are not seen here. */
function ownName() {
  const owner = readStored(OWNER_KEY) ?? crypto.randomUUID()
  writeStored(OWNER_KEY, owner)
  return `${NAME} ${owner}`
}

/** The engine speaks of a trial by its own name, which tells the person nothing. */
export const withoutTrialName = (text: string, name: string) =>
  text.replace(new RegExp(`${NAME} \\S+ [\\da-f-]+`, 'g'), () => name)

/** Does something with an endpoint, by the id that the engine gives it for so long. */
export async function tryEndpoint<T>(form: CustomProviderForm, work: (id: string) => Promise<T>): Promise<T> {
  const name = `${ownName()} ${crypto.randomUUID()}`
  const release = holdSharedLock(name)
  try {
    const { marlo } = await getEngineClient()
    const request = toCustomProviderRequest({ ...form, display_name: name })
    const { providerId } = await marlo.providersCustomCreate_unstable(request)
    try {
      return await work(providerId)
    } finally {
      await marlo.providersCustomDelete_unstable({ providerId }).catch(console.error)
    }
  } finally {
    release()
  }
}

/** Whoever began them has gone. */
export async function removeAbandonedTrials({ marlo }: EngineClient, trials: readonly ProviderListEntry[]) {
  const { held = [] } = await navigator.locks.query()
  const running = new Set(held.map(({ name }) => name))
  for (const { providerId, providerName } of trials)
    if (providerName.startsWith(ownName()) && !running.has(providerName))
      await marlo.providersCustomDelete_unstable({ providerId }).catch(console.error)
}
