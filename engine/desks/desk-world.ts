import type { AnySchema } from '../../src/shared/protocol/schema.ts'
import type { SavedRecord } from '../world/saved-file.ts'
import { World } from '../world/world.ts'

/**
 * The user's settings, read-only. The engine that runs alongside Vesk has the same files open, and is the only process
 * that may write them.
 */
export class DeskWorld extends World {
  override part<T extends object>(name: string, fresh: () => T, shape?: AnySchema): SavedRecord<T> {
    const part = super.part(name, fresh, shape)
    part.changed = () => {}
    return part
  }
}
