import { method, none, raw } from './method.ts'
import { any, maybe, string } from './schema.ts'

export const controllerMethods = {
  '_marlo/unstable/controller/status': method(none, raw),
  '_marlo/unstable/controller/requestCode': method(none, raw),
  '_marlo/unstable/controller/verify': method({ code: string }, raw),
  '_marlo/unstable/controller/logout': method(none, raw),
  '_marlo/unstable/controller/hosts': method(none, raw),
  '_marlo/unstable/controller/catalog': method(none, raw),
  '_marlo/unstable/controller/sync': method(none, raw),
  '_marlo/unstable/controller/asset': method({ operation: string, selection: any }, raw),
  '_marlo/unstable/controller/openWork': method({ work: any, store_generation: string }, raw),
  '_marlo/unstable/controller/history': method({ work: any, store_generation: string, page_token: maybe(string) }, raw),
  '_marlo/unstable/controller/historyLatest': method({ work: any, store_generation: string, cursor: string }, raw),
  '_marlo/unstable/controller/workChanges': method({ work: any, store_generation: string, cursor: string }, raw),
  '_marlo/unstable/controller/command': method({ command: any }, raw),
  '_marlo/unstable/controller/receipt': method({ owner_node_id: string, command_id: string }, raw),
  '_marlo/unstable/controller/pendingCommands': method({ work: any }, raw),
}
