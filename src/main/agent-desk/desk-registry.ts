import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isRecord } from '../../shared/is-record.ts'
import { changeJsonFile, type JsonFile, readJsonFile } from '../files/json-file.ts'
import { pathRoots } from '../folders/path-roots.ts'
import { deskFolder } from './desk-folder.ts'

interface Registry {
  agents: unknown[]
}

export interface RegisteredDesk {
  dir: string
  /** ISO time */
  addedAt: string
}

const registryFile = (): JsonFile<Registry> => ({
  path: join(pathRoots().config, 'vevev-work.json'),
  isSound: (value): value is Registry => isRecord(value) && Array.isArray(value.agents),
})

/** An entry that a person wrote may begin with "~". One without a full path is passed over. */
function deskOf(entry: unknown): RegisteredDesk[] {
  if (!isRecord(entry)) return []
  try {
    return [{ dir: deskFolder(entry.dir), addedAt: String(entry.addedAt ?? '') }]
  } catch {
    return []
  }
}

/** The desks that Vesk shows, in the order in which they were added. */
export function readVevevRegistry(): RegisteredDesk[] {
  try {
    return (readJsonFile(registryFile())?.agents ?? []).flatMap(deskOf)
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

export function registerDesk(dir: string): void {
  if (readVevevRegistry().some((desk) => desk.dir === dir)) return
  change((agents) => [...agents, { dir, addedAt: new Date().toISOString() }])
}

/** Its folder stays as it is. */
export const unregisterDesk = (dir: string): void => change((agents) => agents.filter((entry) => !isOf(dir)(entry)))
