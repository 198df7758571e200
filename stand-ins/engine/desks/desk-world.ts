import type { AnySchema } from '../../../src/shared/protocol/schema.ts'
import type { SavedRecord } from '../world/saved-file.ts'
import { World } from '../world/world.ts'

/** What the person has set up, for reading: the engine beside Vesk has it open too, and is the one that writes it. */
export class DeskWorld extends World {
  override part<T extends object>(name: string, fresh: () => T, shape?: AnySchema): SavedRecord<T> {
    const part = super.part(name, fresh, shape)
    part.changed = () => {}
    return part
  }
}
