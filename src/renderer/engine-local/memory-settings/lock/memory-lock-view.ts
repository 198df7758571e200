import type { MemoryLockStatus, MemoryLockTestResult } from '../../../../shared/protocol/mlx-engine/status.ts'

type MemoryLockView =
  | { kind: 'hidden' | 'testing' | 'idle' | 'locked' | 'shrunk' }
  | { kind: 'result'; test: MemoryLockTestResult; heldSeconds: number | null }

/**
 * Returns what the lock panel shows. `ownTest` is the result of the panel's last test, for engines whose status doesn't
 * include it.
 */
export function memoryLockView(
  lock: MemoryLockStatus | null | undefined,
  isTesting: boolean,
  ownTest: MemoryLockTestResult | null,
): MemoryLockView {
  if (!lock?.enabled) return { kind: 'hidden' }
  const { state } = lock
  if (isTesting || state === 'testing') return { kind: 'testing' }
  if (state === 'locked') return { kind: 'locked' }
  if (state === 'shrunk') return { kind: 'shrunk' }
  const held = state === 'held' && (lock.lastTest ?? ownTest)
  if (held) return { kind: 'result', test: held, heldSeconds: lock.heldLeftS ?? null }
  return ownTest && !state ? { kind: 'result', test: ownTest, heldSeconds: null } : { kind: 'idle' }
}
