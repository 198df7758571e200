import { isSameFolder } from '../../../src/main/agent-desk/desk-folder.ts'
import { reachOf } from '../../../src/main/agent-desk/desk-reach.ts'
import { changesIn, desksIn, type RegisteredDesk, registryPath } from '../../../src/main/agent-desk/desk-registry.ts'
import { readTextFile } from '../../../src/main/files/guarded-read.ts'
import type { VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import { shortened } from '../../../src/shared/shortened.ts'

/** No tick is wanted now. */
export class Held extends Error {}

const LONGEST_LIST = 200
const HOW = 'Run a tick yourself to look at it and go on.'

/**
 * Holds a desk to what the person was last shown of it, as Vesk's roster keeps that. The runner outlives Vesk, and others
 * may write in the folder at any time, so it asks right before it runs something.
 */
export class ShownDesk {
  readonly #dir: string
  /** More than one where it is on the roster by several paths. */
  #records: Pick<RegisteredDesk, 'shown' | 'isForeign'>[]

  constructor(dir: string, manifest: VevevManifest) {
    this.#dir = dir
    const records = this.#onRoster()
    // The person has started it in a terminal, as it stands there.
    this.#records = records.length > 0 ? records : [{ shown: reachOf(manifest, dir).marks }]
  }

  #onRoster = () =>
    desksIn(parsedJson(readTextFile(registryPath()) ?? '')).filter(
      ({ dir, shown }) => shown !== undefined && isSameFolder(dir, this.#dir),
    )

  /** The manifest has to be the one by which it runs. */
  demand(manifest: VevevManifest) {
    const records = this.#onRoster()
    // One that has left the roster goes on as before.
    if (records.length > 0) this.#records = records
    const { marks } = reachOf(manifest, this.#dir)
    const found = this.#records.map((record) => changesIn(record, marks))
    if (found.some((changes) => changes?.length === 0)) return
    const changes = shortened(found[0]?.join(', ') ?? '', LONGEST_LIST, '…')
    throw new Held(
      changes
        ? `What it runs has changed since you last saw it: ${changes}. ${HOW}`
        : `You have not seen yet what it runs. ${HOW}`,
    )
  }
}
