import { getEngineClient } from '../connection/engine-connection.ts'
import { type ExtensionConfig, extensionEntryToConfig } from './extension-config.ts'

/** The extensions that a session has loaded, except those that pages can't show. */
export async function listSessionExtensions(sessionId: string): Promise<ExtensionConfig[]> {
  const { marlo } = await getEngineClient()
  const { extensions } = await marlo.sessionExtensionsList_unstable({ sessionId })
  return extensions.flatMap((entry) => extensionEntryToConfig(entry) ?? [])
}

export async function removeSessionExtension(sessionId: string, name: string): Promise<void> {
  const { marlo } = await getEngineClient()
  await marlo.sessionExtensionsRemove_unstable({ sessionId, name })
}
