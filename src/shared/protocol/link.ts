import { method, none } from './method.ts'
import {
  any,
  boolean,
  flag,
  list,
  listOrEmpty,
  maybe,
  nullable,
  number,
  type Out,
  oneOf,
  openRecord,
  optional,
  record,
  string,
  uint,
  variants,
  withDefault,
  word,
} from './schema.ts'

export const LinkAuth = variants('state', {
  loggedOut: {},
  codeSent: { email: string, expiresAt: string },
  loggedIn: { email: string },
  connecting: { email: string },
  connected: { email: string, meshIp: string },
})
export type LinkAuth = Out<typeof LinkAuth>

export const LinkPeer = record({ hostname: string, ip: maybe(string), online: boolean, lastSeen: maybe(string) })
export type LinkPeer = Out<typeof LinkPeer>

export const LinkMesh = record({
  selfIp: maybe(string),
  selfHostname: maybe(string),
  backendState: string,
  online: boolean,
  peers: listOrEmpty(LinkPeer),
})
export type LinkMesh = Out<typeof LinkMesh>

export const MeshTool = variants('status', { found: { path: string }, missing: { error: string } })
export type MeshTool = Out<typeof MeshTool>

export const LinkIntent = record({
  intent: oneOf('connected', 'disconnected'),
  cause: oneOf('userConnect', 'userDisconnect', 'userLogout', 'migrated', 'noRecord'),
  updatedAt: string,
})
export type LinkIntent = Out<typeof LinkIntent>

export const LinkReconnect = variants('state', {
  idle: {},
  skipped: { reason: string },
  reconnecting: { startedAt: string },
  reconnected: { at: string, meshIp: string },
  failed: { reason: string, at: string },
})
export type LinkReconnect = Out<typeof LinkReconnect>

export const LinkRoute = record({
  host: string,
  path: oneOf('tailnet', 'public'),
  ip: maybe(string),
  /** Why the mesh is not used. */
  reason: maybe(string),
  decidedAt: string,
  lastFailure: maybe(string),
})
export type LinkRoute = Out<typeof LinkRoute>

export const LinkStatus = record({
  auth: LinkAuth,
  mesh: maybe(LinkMesh),
  nodeCount: uint,
  lastError: maybe(string),
  /** This Mac lets other Macs run work on it. */
  remoteExecutionAllowed: flag,
  remoteExecutionAllowedLive: maybe(boolean),
  /** It may answer chats for them. */
  chatServingAllowed: flag,
  /** It may take part in a split. */
  distributedNodeAllowed: flag,
  meshBinaries: record({ tailscaled: MeshTool, tailscale: MeshTool }),
  remoteExecutionWired: flag,
  mlxControlWired: flag,
  /** The remembered wish to be connected or not. */
  intent: maybe(LinkIntent),
  intentError: maybe(string),
  reconnect: withDefault(LinkReconnect, { state: 'idle' }),
  /** How the sign-in server and the mesh's control server are reached. */
  routes: withDefault(record({ worker: maybe(LinkRoute), control: maybe(LinkRoute) }), {}),
})
export type LinkStatus = Out<typeof LinkStatus>

export const LinkHealth = record({
  ok: boolean,
  version: string,
  capabilities: record({ mail: boolean, audience: boolean, mesh: boolean }),
})
export type LinkHealth = Out<typeof LinkHealth>

/** A Mac on the Link, as far as we read it. The record is the engine's own and passes unchecked. */
export const LinkNodeRecord = openRecord({
  node_id: string,
  hostname: string,
  /** The Mac's own name, which people know. */
  computer_name: optional(string),
  mesh_ip: nullable(string),
  /** "Offline" marks a Mac that is off; this Mac never is. */
  status: record({ type: string }),
  sessions_active: uint,
  /** Absent when it is not known what the Mac allows. */
  allows: optional(
    record({ manage_models: optional(boolean), answer_chat: optional(boolean), run_split: optional(boolean) }),
  ),
  last_poll_error: nullable(string),
  load: any,
})
export type LinkNodeRecord = Out<typeof LinkNodeRecord>

export const LinkNodes = record({ self: any, peers: listOrEmpty(any) })
export type LinkNodes = Out<typeof LinkNodes>

export const RemoteJobTicket = record({ nodeId: string, jobId: string, queued: flag, queuePosition: maybe(uint) })
export type RemoteJobTicket = Out<typeof RemoteJobTicket>

export const JobPlacementAnswer = record({
  placements: list(any),
  strategy: withDefault(string, ''),
  refusals: listOrEmpty(any),
})
export type JobPlacementAnswer = Out<typeof JobPlacementAnswer>

export const linkMethods = {
  '_marlo/unstable/quorvaneLink/health': method(none, LinkHealth),
  '_marlo/unstable/quorvaneLink/requestCode': method({ email: string }, { email: string, expiresInSeconds: uint }),
  '_marlo/unstable/quorvaneLink/verify': method(
    { email: string, code: string },
    { state: string, email: string, audienceSync: word('failed') },
  ),
  '_marlo/unstable/quorvaneLink/connect': method(none, LinkStatus),
  '_marlo/unstable/quorvaneLink/status': method(none, LinkStatus),
  '_marlo/unstable/quorvaneLink/logout': method({ wipe: flag }, LinkStatus),
  '_marlo/unstable/quorvaneLink/disconnect': method(none, LinkStatus),
  '_marlo/unstable/quorvaneLink/nodes': method(none, LinkNodes),
  '_marlo/unstable/quorvaneLink/remoteExecute': method(
    { targetNodeId: string, prompt: string, workingDir: maybe(string) },
    { sessionId: string },
  ),
  '_marlo/unstable/quorvaneLink/jobsSubmit': method(
    { targetNodeId: maybe(string), job: any, strategy: maybe(string) },
    RemoteJobTicket,
  ),
  '_marlo/unstable/quorvaneLink/jobsList': method({ targetNodeId: string }, { jobs: list(any) }),
  '_marlo/unstable/quorvaneLink/jobsGet': method({ targetNodeId: string, jobId: string }, { job: any }),
  '_marlo/unstable/quorvaneLink/jobsCancel': method({ targetNodeId: string, jobId: string }, { job: any }),
  '_marlo/unstable/quorvaneLink/jobsLog': method(
    { targetNodeId: string, jobId: string, from: withDefault(uint, 0) },
    { log: any },
  ),
  '_marlo/unstable/quorvaneLink/jobsPlace': method(
    { needMemGb: maybe(number), heavy: flag, strategy: maybe(string) },
    JobPlacementAnswer,
  ),
}
