import { posix } from 'node:path'
import { isNumber, isText } from '../../../shared/checks.ts'
import type { PeerRank } from '../../../shared/engine-status/peer-rank.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { tryParseJson } from '../../../shared/parse-json.ts'

export interface PeerRankProcess {
  pid: number
  ppid: number
  rank: number
  size: number
  backend: string | null
  servedId: string
  modelDir: string
  /** The first model layer of each rank after rank 0. */
  splitStarts: number[] | null
}

const RANK_MARKER = 'marlo-distributed-rank'
const isWholeNumber = (text: string) => /^\d+$/.test(text)

function parseSplitStarts(serveArgs: unknown): number[] | null {
  if (!Array.isArray(serveArgs)) return null
  const at = serveArgs.indexOf('--split')
  const given: unknown = at < 0 ? null : serveArgs[at + 1]
  if (!isText(given) || !given.trim()) return []
  const starts = given.split(',').map((item) => item.trim())
  return starts.every(isWholeNumber) ? starts.map(Number) : null
}

/**
 * Parses a line of the process list. Returns null unless the process is a rank: a Python process with its instructions
 * in base64, followed by `RANK_MARKER`.
 */
function parseRankProcess(line: string): PeerRankProcess | null {
  const [pid = '', ppid = '', ...command] = line.trim().split(/\s+/)
  const at = command.indexOf(RANK_MARKER)
  if (!isWholeNumber(pid) || !isWholeNumber(ppid) || at < 2 || !posix.basename(command[0]!).startsWith('python'))
    return null
  const orders = tryParseJson(Buffer.from(command[at - 1]!, 'base64').toString('utf8'))
  if (!isRecord(orders) || !isNumber(orders.rank) || !isNumber(orders.size)) return null
  return {
    pid: Number(pid),
    ppid: Number(ppid),
    rank: orders.rank,
    size: orders.size,
    backend: isText(orders.backend) ? orders.backend : null,
    servedId: isText(orders.served_id) ? orders.served_id : '',
    modelDir: isText(orders.model_dir) ? orders.model_dir : '',
    splitStarts: parseSplitStarts(orders.serve_args),
  }
}

export const parsePeerRankProcesses = (list: string, ignoredPids: readonly number[]): PeerRankProcess[] =>
  list
    .split('\n')
    .flatMap((line) => parseRankProcess(line) ?? [])
    .filter(({ pid }) => !ignoredPids.includes(pid))

export function rankLayerRange(rank: number, starts: readonly number[], layerCount: number | null): PeerRank['layers'] {
  const bounds = [0, ...starts, layerCount]
  const [first, end] = [bounds[rank], bounds[rank + 1]]
  return isNumber(first) && isNumber(end) && end > first ? { first, last: end - 1 } : null
}
