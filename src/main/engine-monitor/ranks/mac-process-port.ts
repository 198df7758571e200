import { execFile } from 'node:child_process'
import { reverse } from 'node:dns/promises'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import type { PeerRankPort } from './peer-rank-scanner.ts'

const runPs = async (...words: string[]) =>
  (await promisify(execFile)('/bin/ps', words, { timeout: 4000, maxBuffer: 16 * 1024 * 1024 })).stdout

export const macProcessPort: PeerRankPort = {
  listProcesses: () => runPs('-axww', '-o', 'pid=,ppid=,command='),
  readEnvironment: (pid) => runPs('-E', '-ww', '-o', 'command=', '-p', String(pid)),
  reverseLookup: async (address) => reverse(address),
  readFile: (path) => readFile(path, 'utf8'),
  ownPid: process.pid,
}
