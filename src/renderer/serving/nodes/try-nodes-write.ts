import type { NodesConfig } from '../../../shared/protocol/nodes.ts'
import { refreshNodeStatus, showWrittenNodes } from './node-status.ts'
import { writeNodesConfig } from './nodes-client.ts'
import { orRefused, refusalsOf } from './not-written.ts'

/** Writes the whole configuration, or fails with what the engine has against it. */
export async function writeNodes(config: NodesConfig, fallback: string): Promise<void> {
  try {
    const result = await writeNodesConfig(config)
    showWrittenNodes(result)
    orRefused(result, fallback)
  } finally {
    refreshNodeStatus()
  }
}

/** It answers with the sentences that say why not, or with null when it is written. */
export const tryNodesWrite = (config: NodesConfig, fallback: string): Promise<string[] | null> =>
  writeNodes(config, fallback).then(
    () => null,
    (error) => refusalsOf(error, fallback).map(({ message }) => message),
  )
