import type { CustomProviderDetails } from '../../../shared/protocol/providers.ts'
import { withEndpointAs } from '../../engine/providers/endpoint-moves.ts'
import { tryEndpoint } from '../../engine/providers/endpoint-trials.ts'
import {
  assertAnswers,
  createCustomProvider,
  deleteCustomProvider,
  testProviderModel,
  updateCustomProvider,
} from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { headerRows } from '../custom-provider/custom-headers.ts'
import { type EndpointFields, endpointRequest } from './endpoint-request.ts'

export interface SavedEndpoint {
  provider: ProviderEntry
  config: CustomProviderDetails
}

export const fieldsOf = (config: CustomProviderDetails | undefined): EndpointFields => ({
  name: config?.displayName ?? '',
  baseUrl: config?.apiUrl ?? '',
  needsNoKey: false,
  isKeySaved: config?.apiKeySet === true && config.requiresAuth,
  headers: headerRows(config?.headers),
})

/** What was entered, beside how the endpoint is stored; nothing when it brings all that the engine needs to know. */
function changeOf({ provider, config }: Partial<SavedEndpoint>, fields: EndpointFields, newKey: string) {
  if (!provider || !config || fields.needsNoKey || newKey) return
  const earlier = endpointRequest(fieldsOf(config), config, config.models, '')
  const next = endpointRequest(fields, config, config.models, '')
  const isSame = JSON.stringify(next) === JSON.stringify(earlier)
  return isSame || fieldsOf(config).isKeySaved ? { id: provider.name, earlier, next, isSame } : undefined
}

/** Does something with the endpoint as it was entered. What is stored is as before when that has ended. */
export async function askEndpoint<T>(
  saved: Partial<SavedEndpoint>,
  fields: EndpointFields,
  newKey: string,
  work: (id: string) => Promise<T>,
): Promise<T> {
  const change = changeOf(saved, fields, newKey)
  if (!change) return tryEndpoint(endpointRequest(fields, saved.config, [], fields.needsNoKey ? '' : newKey), work)
  return change.isSame ? work(change.id) : withEndpointAs(change.id, { ...change, stays: false }, () => work(change.id))
}

/** Stores the endpoint as it was entered, once the first of the models has answered there. Answers its id. */
export async function saveEndpoint(
  saved: Partial<SavedEndpoint>,
  fields: EndpointFields,
  newKey: string,
  models: readonly [string, ...string[]],
): Promise<string> {
  const [model] = models
  const next = endpointRequest(fields, saved.config, models, fields.needsNoKey ? '' : newKey)
  const change = changeOf(saved, fields, newKey)
  if (change?.isSame) {
    await testProviderModel(change.id, model)
    await updateCustomProvider(change.id, next)
    return change.id
  }
  if (change) {
    const { id, earlier } = change
    await withEndpointAs(id, { earlier, next, stays: true }, () => testProviderModel(id, model))
    return id
  }

  await tryEndpoint({ ...next, models: [] }, (id) => assertAnswers(id, model))
  if (saved.provider) {
    await updateCustomProvider(saved.provider.name, next)
    await testProviderModel(saved.provider.name, model)
    return saved.provider.name
  }
  const { provider_name: id } = await createCustomProvider(next)
  try {
    await testProviderModel(id, model)
  } catch (error) {
    await deleteCustomProvider(id)
    throw error
  }
  return id
}
