import { leaveDeadNodes } from '../nodes/changes.ts'
import { Nodes } from '../nodes/nodes.ts'
import { isConfigured, keptOf, listProviders, type Provider } from '../world/providers.ts'
import { PRACTICE, type World } from '../world/world.ts'
import { isPractised, statusOf, testModel } from './connections.ts'

/**
 * Whether new chats wait for a real model: they practise, or what the person chose is gone. The files are asked, not
 * the environment: what a launch names must not cost the person their own choice.
 */
function isModelWanted(world: World): boolean {
  const chosen = world.config.get('MARLO_PROVIDER')
  if (chosen === PRACTICE) return true
  // Without its keys, a choice only looks gone.
  if (typeof chosen !== 'string' || world.secrets.problem) return false
  const provider = listProviders(world).find(({ id }) => id === chosen)
  return !provider || !isConfigured(world, provider)
}

function setDefault(world: World, providerId: string, model: string, adopted: string | undefined) {
  world.config.set('MARLO_PROVIDER', providerId)
  world.config.set('MARLO_MODEL', model)
  keptOf(world).value.adopted = adopted
  keptOf(world).changed()
}

/** The first real model that has answered takes over new chats, where none of the person's choice does. */
export function adoptModel(world: World, provider: Provider, model: string) {
  if (!isModelWanted(world) || isPractised(world, provider)) return
  setDefault(world, provider.id, model, provider.id)
  leaveDeadNodes(new Nodes(world))
}

/** An endpoint is saved without a test of its model, so its first one is tried here. */
export async function adoptEndpoint(world: World, provider: Provider) {
  const [model] = provider.custom?.models ?? []
  const { isConfigured: isSetUp, connectionError, localServerNotRunning } = statusOf(world, provider)
  if (!model || !isModelWanted(world) || !isSetUp || connectionError || localServerNotRunning) return
  const tried = await testModel(world, provider, model)
  if (!tried.connectionError && !tried.localServerNotRunning) adoptModel(world, provider, model)
}

/** A provider that became the default by itself leaves no default behind that cannot answer. */
export function giveUpAdopted(world: World, providerId: string) {
  if (keptOf(world).value.adopted === providerId && world.config.get('MARLO_PROVIDER') === providerId)
    setDefault(world, PRACTICE, PRACTICE, undefined)
}
