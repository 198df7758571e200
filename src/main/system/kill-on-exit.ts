import type { ChildProcess } from 'node:child_process'

/** Kills a child process when Vesk exits. For helpers whose results nobody needs after that. */
export function killOnExit(child: ChildProcess): void {
  const end = () => child.kill('SIGKILL')
  process.once('exit', end)
  child.once('close', () => process.off('exit', end))
}
