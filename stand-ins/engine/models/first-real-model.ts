import { keptOf, type Provider } from '../world/providers.ts'
import { PRACTICE, type World } from '../world/world.ts'
import { isPractised, statusOf, testModel } from './connections.ts'

/** The file is asked, not the environment: what a launch names must not cost the person their own choice. */
const isPractising = (world: World) => world.config.get('MARLO_PROVIDER') === PRACTICE

function setDefault(world: World, providerId: string, model: string, adopted: string | undefined) {
  world.config.set('MARLO_PROVIDER', providerId)
  world.config.set('MARLO_MODEL', model)
  keptOf(world).value.adopted = adopted
  keptOf(world).changed()
}

/** The practice model only holds the place for a real one: the first that has answered takes over new chats. */
export function adoptModel(world: World, provider: Provider, model: string) {
  if (isPractising(world) && !isPractised(world, provider)) setDefault(world, provider.id, model, provider.id)
}

/** An endpoint is saved without a test of its model, so its first one is tried here. */
export async function adoptEndpoint(world: World, provider: Provider) {
  const [model] = provider.custom?.models ?? []
  const { isConfigured, connectionError, localServerNotRunning } = statusOf(world, provider)
  if (!model || !isPractising(world) || !isConfigured || connectionError || localServerNotRunning) return
  const tried = await testModel(world, provider, model)
  if (!tried.connectionError && !tried.localServerNotRunning) adoptModel(world, provider, model)
}

/** A provider that became the default by itself leaves no default behind that cannot answer. */
export function giveUpAdopted(world: World, providerId: string) {
  if (keptOf(world).value.adopted === providerId && world.config.get('MARLO_PROVIDER') === providerId)
    setDefault(world, PRACTICE, PRACTICE, undefined)
}
