import { isSameFolder } from '../../../src/main/agent-desk/desk-folder.ts'
import { reachOf } from '../../../src/main/agent-desk/desk-reach.ts'
import { changesIn, desksIn, registryPath } from '../../../src/main/agent-desk/desk-registry.ts'
import { readTextFile } from '../../../src/main/files/guarded-read.ts'
import type { DeskMarks } from '../../../src/shared/agent-desk/desk-reach.ts'
import type { VevevDeskState, VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import { shortened } from '../../../src/shared/shortened.ts'

/** No tick is wanted now. */
export class Held extends Error {}
/** Such a hold ends by itself, as one by a guard or a merge. Any other one waits for the person. */
export class HeldForNow extends Held {}

/** What a desk's state says of a hold, or of none. */
export const holdOf = (held?: Held): VevevDeskState => ({
  hold_reason: held?.message,
  needs_person: (held && !(held instanceof HeldForNow)) || undefined,
})

const LONGEST_LIST = 200
const HOW = 'Run a tick in Vesk to look at it and go on.'

/**
 * Holds a desk to what the person was last shown of it, as Vesk's roster keeps that. The runner outlives Vesk, and others
 * may write in the folder at any time, so it asks right before it runs something.
 */
export class ShownDesk {
  readonly #dir: string
  /** More than one where it is on the roster by several paths. */
  #shown: { shown: DeskMarks | null; shownBy?: number }[]

  constructor(dir: string, manifest: VevevManifest) {
    this.#dir = dir
    const shown = this.#onRoster()
    // The person has started it in a terminal, as it stands there.
    this.#shown = shown.length > 0 ? shown : [{ shown: reachOf(manifest, dir).marks }]
  }

  #onRoster = () =>
    desksIn(parsedJson(readTextFile(registryPath()) ?? '')).flatMap(({ dir, shown, shownBy }) =>
      shown !== undefined && isSameFolder(dir, this.#dir) ? [{ shown, shownBy }] : [],
    )

  /** Why nothing may run by a manifest, if that is so. */
  hold(manifest: VevevManifest): Held | undefined {
    const shown = this.#onRoster()
    // One that has left the roster goes on as before.
    if (shown.length > 0) this.#shown = shown
    const { marks } = reachOf(manifest, this.#dir)
    const found = this.#shown.map(({ shown, shownBy }) => changesIn(shown, marks, shownBy))
    if (found.some((changes) => changes?.length === 0)) return undefined
    const changes = shortened(found[0]?.join(', ') ?? '', LONGEST_LIST, '…')
    return new Held(
      changes
        ? `What it runs has changed since you last saw it: ${changes}. ${HOW}`
        : `You have not seen yet what it runs. ${HOW}`,
    )
  }

  /** The manifest has to be the one by which it runs. */
  demand(manifest: VevevManifest) {
    const held = this.hold(manifest)
    if (held) throw held
  }
}
