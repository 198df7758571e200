import type { MountRefusal } from '../../../shared/protocol/mlx-engine/mount.ts'

/** The memory gate did not let the model in. That is no failure of the engine, and has a notice of its own. */
export class MlxMountRefusedError extends Error {
  override readonly name = 'MlxMountRefusedError'
  readonly refusal: MountRefusal

  constructor(refusal: MountRefusal) {
    super(refusal.fit.message)
    this.refusal = refusal
  }
}

export class MlxMemoryLockError extends Error {
  override readonly name = 'MlxMemoryLockError'
  readonly code: string

  constructor(code: string, message: string) {
    super(message)
    this.code = code
  }
}
