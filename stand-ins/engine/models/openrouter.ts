import { isRecord } from '../../../src/shared/is-record.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import { saysTrue } from '../../../src/shared/stored-flag.ts'
import type { World } from '../world/world.ts'

export const OPENROUTER = 'openrouter'
const PARAMETERS = 'OPENROUTER_PARAMETERS'
const MIDDLE_OUT = 'OPENROUTER_MIDDLE_OUT'
/** What says how questions go, beside the provider's own fields. */
export const ROUTING_SETTINGS = [PARAMETERS, MIDDLE_OUT]

/** The routing by which a request runs on one host and no other. */
export const pinnedTo = (tag: string) => ({ provider: { only: [tag] } })

/** The saved routing as text, and the host that it names when it is a single one. */
export function readPin({ config }: World) {
  const parameters = config.get(PARAMETERS)
  if (parameters === undefined || parameters === null || parameters === '') return {}
  const raw = typeof parameters === 'string' ? parameters : JSON.stringify(parameters)
  const [, tag = null] = /^\{"provider":\{"only":\["([^"]+)"\]\}\}$/.exec(raw.replace(/\s+/g, '')) ?? []
  return { raw, tag }
}

export const savePin = ({ config }: World, tag: string | null | undefined) =>
  config.set(PARAMETERS, tag ? JSON.stringify(pinnedTo(tag)) : undefined)

/** What goes with every question, or a sentence: routing that cannot be read must not pass for none. */
export function routingOf(world: World): Record<string, unknown> | string {
  const saved = parsedJson(readPin(world).raw ?? '{}')
  if (!isRecord(saved)) return `${PARAMETERS} holds no JSON object. Choose a host of OpenRouter, or any host.`
  const compresses = saysTrue(world.config.get(MIDDLE_OUT))
  // Without the empty list OpenRouter compresses the chats of small models unasked.
  return { ...saved, transforms: compresses ? ['middle-out'] : [] }
}
