import { inspectMcpServer } from '../../engine/extensions/extension-calls.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'

/** A server may be fetched at its first start. The engine gives up before this, and says why. */
const INSPECT_MS = 240_000

/** Starts a server and asks for its tools; with a `sourceUrl` it also collects that page. */
export const inspectInTime = (name: string, sourceUrl = '') =>
  answerInTime(inspectMcpServer(name, sourceUrl), INSPECT_MS)
