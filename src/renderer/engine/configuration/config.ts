import type { UnreadableConfigFile } from '../../../shared/protocol/configuration.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import { tellChange } from '../reads/reads.ts'

/** A setting of the engine, null when it has none. Of a secret only a mask comes back: `{ maskedValue }`. */
export async function acpReadConfig(key: string, isSecret = false): Promise<unknown> {
  const { marlo } = await getEngineClient()
  const { value } = await marlo.configRead_unstable({ key, isSecret })
  if (value === null || value === undefined) return null
  return isSecret ? { maskedValue: value } : value
}

/** It is shown by itself, and with the others. */
function tellKeyChange(key: string) {
  tellChange('config-key', key)
  tellChange('config')
}

export async function acpUpsertConfig(key: string, value: unknown, isSecret = false): Promise<void> {
  const { marlo } = await getEngineClient()
  await marlo.configUpsert_unstable({ key, value, isSecret })
  tellKeyChange(key)
}

export async function acpRemoveConfig(key: string, isSecret: boolean): Promise<void> {
  const { marlo } = await getEngineClient()
  await marlo.configRemove_unstable({ key, isSecret })
  tellKeyChange(key)
}

export async function acpReadAllConfig(): Promise<{
  config: Record<string, unknown>
  unreadableFiles: UnreadableConfigFile[]
}> {
  const { marlo } = await getEngineClient()
  return marlo.configReadAll_unstable()
}

/** Takes a file that the engine cannot read out of its way. Answers where it is now. */
export async function acpMoveConfigAside(path: string): Promise<string> {
  const { marlo } = await getEngineClient()
  const { movedTo } = await marlo.configMoveAside_unstable({ path })
  tellChange('config-key')
  tellChange('config')
  return movedTo
}
