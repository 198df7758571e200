import type {
  AssetOperation,
  AssetSelection,
  AssetStatus,
  CommandReceipt,
  ControllerCatalog,
  ControllerCommand,
  ControllerStatus,
  HistoryPage,
  OpenedWork,
  PendingCommands,
  WorkChanges,
  WorkRef,
} from '../../../shared/protocol/controller.ts'
import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { askEngine } from '../../engine/extension-client/ask-engine.ts'
import type { LenientMethod } from '../../engine/extension-client/extension-client.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'

type Word<Method = LenientMethod> = Method extends `_marlo/unstable/controller/${infer Name}` ? Name : never

/** The answer is as it came: whoever relies on a member checks it. */
async function callController<Answer>(word: Word, params: object = {}) {
  // Its time begins when the engine has been reached.
  await getEngineClient()
  return (await answerInTime(askEngine(`_marlo/unstable/controller/${word}`, params))) as Answer
}

export const readControllerStatus = () => callController<ControllerStatus>('status')

/** As it was last pulled. */
export const readControllerCatalog = () => callController<ControllerCatalog>('catalog')

/** After a fresh pull from the linked Macs. */
export const syncControllerCatalog = () => callController<ControllerCatalog>('sync')

export const openControllerWork = (work: WorkRef, generation: string) =>
  callController<OpenedWork>('openWork', { work, store_generation: generation })

/** Without a token, the newest page. */
export const readControllerHistory = (work: WorkRef, generation: string, pageToken: string | null = null) =>
  callController<HistoryPage>('history', { work, store_generation: generation, page_token: pageToken })

export const readControllerHistoryLatest = (work: WorkRef, generation: string, cursor: string) =>
  callController<HistoryPage>('historyLatest', { work, store_generation: generation, cursor })

export const readControllerWorkChanges = (work: WorkRef, generation: string, cursor: string) =>
  callController<WorkChanges>('workChanges', { work, store_generation: generation, cursor })

export const sendControllerCommand = (command: ControllerCommand) =>
  callController<CommandReceipt>('command', { command })

export const readControllerReceipt = (ownerNodeId: string, commandId: string) =>
  callController<CommandReceipt>('receipt', { owner_node_id: ownerNodeId, command_id: commandId })

export const readPendingControllerCommands = (work: WorkRef) =>
  callController<PendingCommands>('pendingCommands', { work })

export const runControllerAssetOperation = (operation: AssetOperation, selection: AssetSelection) =>
  callController<AssetStatus>('asset', { operation, selection })
