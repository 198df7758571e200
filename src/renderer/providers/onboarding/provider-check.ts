import { readDefaultModel } from '../../engine/configuration/defaults.ts'
import { engineLoss } from '../../engine/connection/engine-connection.ts'

const TRIES = 4
const BETWEEN_TRIES_MS = 1000

const isNamed = (text: string | null | undefined) => !!text?.trim()

interface Answerer {
  model: string
  provider: string
}

/** Whether somebody answers in new chats. What the launch configuration names is taken when the engine has nobody. */
async function hasDefaultProvider(readFallback: () => Promise<Answerer>, refresh: () => Promise<void>) {
  if (isNamed((await readDefaultModel()).providerId)) return true
  const { provider, model } = await readFallback()
  if (!isNamed(provider) || !isNamed(model)) return false
  const { providerId, modelId } = await readDefaultModel()
  if (!isNamed(providerId) || !isNamed(modelId)) return false
  await refresh()
  return true
}

/** Our own engine may still be starting. Any other needs the person first. */
const mayStillCome = () => (engineLoss.get()?.kind ?? 'silent') === 'silent'

/** The same, patient with an engine that is still starting. Fails as the last try did. */
export async function checkProvider(
  readFallback: () => Promise<Answerer>,
  refresh: () => Promise<void>,
  signal: AbortSignal,
): Promise<boolean> {
  for (let n = 1; ; n++)
    try {
      return await hasDefaultProvider(readFallback, refresh)
    } catch (error) {
      console.error(`Error checking provider (attempt ${n}/${TRIES}):`, error)
      if (n === TRIES || signal.aborted || !mayStillCome()) throw error
      await new Promise((resolve) => setTimeout(resolve, BETWEEN_TRIES_MS))
    }
}
