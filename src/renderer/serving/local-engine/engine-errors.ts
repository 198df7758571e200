import type { MountRefusal } from '../../../shared/protocol/mlx-engine/mount.ts'

/**
 * Thrown if the engine refuses to load a model because of its memory use. This isn't a failure of the engine, and is
 * shown in a separate notice.
 */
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
