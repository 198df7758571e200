import type { ChildProcess } from 'node:child_process'

/** For a helper whose work nobody would wait for any more. */
export function endWithVesk(child: ChildProcess): void {
  const end = () => child.kill('SIGKILL')
  process.once('exit', end)
  child.once('close', () => process.off('exit', end))
}
