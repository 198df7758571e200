import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { DeskMarks } from '../../shared/agent-desk/desk-reach.ts'
import { isNumber } from '../../shared/checks.ts'
import { isRecord } from '../../shared/is-record.ts'
import { changeJsonFile, type JsonFile, readJsonFile } from '../files/json-file.ts'
import { pathRoots } from '../folders/path-roots.ts'
import { deskFolder, isSameFolder } from './desk-folder.ts'
import { forgetDecisions, keepOutcomesOf } from './own-decisions.ts'

interface Registry {
  agents: unknown[]
}

export interface RegisteredDesk {
  dir: string
  /** ISO time */
  addedAt: string
  /**
   * What it ran when the person last saw that. Null for a folder that was added and never looked at; a desk that was on
   * the roster before Vesk kept this has none.
   */
  shown?: DeskMarks | null
  /** Others write in its folder too, so the files there that it runs have to be as they were shown. */
  isForeign?: boolean
  /** Vesk itself keeps what the person decides there. Of a desk that was on the roster before, only its folder tells. */
  keepsDecisions?: boolean
  /** The process of an earlier version that still runs it, and asks nobody. */
  oldRunner?: number
}

export const registryPath = () => join(pathRoots().config, 'vevev-work.json')

const registryFile = (): JsonFile<Registry> => ({
  path: registryPath(),
  isSound: (value): value is Registry => isRecord(value) && Array.isArray(value.agents),
})

/** An entry that a person wrote may begin with "~". One without a full path is passed over. */
function deskOf(entry: unknown): RegisteredDesk[] {
  if (!isRecord(entry)) return []
  try {
    const desk = { dir: deskFolder(entry.dir), addedAt: String(entry.addedAt ?? '') }
    const { shown, isForeign, keepsDecisions, oldRunner } = entry
    if (shown === undefined) return [desk]
    return [
      {
        ...desk,
        shown: isRecord(shown) ? (shown as DeskMarks) : null,
        isForeign: isForeign !== false,
        ...(keepsDecisions === true && { keepsDecisions }),
        ...(isNumber(oldRunner) && { oldRunner }),
      },
    ]
  } catch {
    return []
  }
}

/** The desks of a roster, as far as it is one. */
export const desksIn = (roster: unknown): RegisteredDesk[] =>
  isRecord(roster) && Array.isArray(roster.agents) ? roster.agents.flatMap(deskOf) : []

/** The desks that Vesk shows, in the order in which they were added. */
export function readVevevRegistry(): RegisteredDesk[] {
  try {
    return desksIn(readJsonFile(registryFile()))
  } catch (error) {
    console.error('Error loading the agents registry:', error)
    return []
  }
}

const isOf = (dir: string) => (entry: unknown) => deskOf(entry).some((desk) => desk.dir === dir)

function change(edit: (agents: unknown[]) => unknown[]): void {
  const file = registryFile()
  mkdirSync(dirname(file.path), { recursive: true })
  changeJsonFile(file, (stored) => ({ ...stored, agents: edit(stored?.agents ?? []) }))
}

type Known = Required<Pick<RegisteredDesk, 'shown' | 'isForeign'>>
type Remembered = Partial<Omit<RegisteredDesk, 'dir' | 'addedAt'>>

/** One that is on the roster stays as it is, unless the person has just written it anew. */
export function registerDesk(dir: string, known: Known): void {
  const desks = readVevevRegistry()
  const isListed = desks.some((desk) => desk.dir === dir)
  const added = { dir, addedAt: new Date().toISOString(), ...known, keepsDecisions: true }
  // What was decided before at a folder in this place may have been about another one.
  if (!desks.some((desk) => isSameFolder(desk.dir, dir))) {
    forgetDecisions(dir)
    keepOutcomesOf(dir)
  }
  if (!isListed) change((agents) => [...agents, added])
  else if (known.shown) rememberOf(dir, known)
}

export const rememberOf = (dir: string, known: Remembered): void =>
  change((agents) => agents.map((entry) => (isOf(dir)(entry) ? { ...(entry as object), ...known } : entry)))

/** Its folder stays as it is. If it runs, it goes on, and posts what was approved. */
export const unregisterDesk = (dir: string): void => change((agents) => agents.filter((entry) => !isOf(dir)(entry)))

/** What a desk runs that is not as the person last saw it; nothing at all where they never did. */
export function changesIn({ shown, isForeign }: Pick<RegisteredDesk, 'shown' | 'isForeign'>, marks: DeskMarks) {
  if (!shown) return undefined
  return Object.keys({ ...shown, ...marks }).filter((name) => {
    if (marks[name] === shown[name]) return false
    // A guard that has gone matters, and a program that has gone does no harm.
    return name.startsWith('.') ? isForeign && name in marks : true
  })
}
