import { lstatSync } from 'node:fs'
import { basename, join } from 'node:path'
import { app } from 'electron'
import { isRecord } from '../../shared/is-record.ts'
import { changeJsonFile, type JsonFile, readJsonFile } from './json-file.ts'
import { isThereAfar } from './shares.ts'

interface RecentDirs {
  dirs: string[]
}

const listPath = () => join(app.getPath('userData'), 'recent-dirs.json')
const listFile = (path: string): JsonFile<RecentDirs> => ({
  path,
  isSound: (value): value is RecentDirs => isRecord(value) && Array.isArray(value.dirs),
})

function isKept(folder: unknown): folder is string {
  const isThere = typeof folder === 'string' ? isThereAfar(folder) : undefined
  if (isThere !== undefined) return isThere
  try {
    const info = lstatSync(folder as string)
    if (info.isSymbolicLink())
      console.warn(`Removing symlink from recent directories for security: ${basename(folder as string)}`)
    return info.isDirectory()
  } catch {
    console.warn('Removing inaccessible recent directory')
    return false
  }
}

/** The most recently used folders, newest first. Folders that no longer exist are removed from the list. */
export function readRecentDirs(path = listPath()): string[] {
  let stored: string[]
  try {
    stored = readJsonFile(listFile(path))?.dirs ?? []
  } catch (error) {
    console.error('Error loading recent directories:', error)
    return []
  }
  const dirs = stored.filter(isKept)
  if (dirs.length < stored.length) save(path, () => dirs)
  return dirs
}

function save(path: string, change: (dirs: string[]) => string[]): void {
  try {
    changeJsonFile(listFile(path), (stored) => ({ dirs: change(stored?.dirs ?? []) }))
  } catch (error) {
    console.error('Error saving recent directory:', error)
  }
}

function refusal(folder: string): string | undefined {
  if (isThereAfar(folder) !== undefined) return undefined
  try {
    const info = lstatSync(folder)
    if (info.isSymbolicLink()) return 'Cannot add recent directory: symlinks not allowed for security'
    return info.isDirectory() ? undefined : 'Cannot add recent directory: not a directory'
  } catch {
    return 'Cannot add recent directory: path does not exist or cannot be accessed'
  }
}

export function rememberRecentDir(folder: string | undefined, path = listPath()): void {
  if (!folder) return
  const refused = refusal(folder)
  if (refused) console.warn(refused)
  else save(path, (dirs) => [folder, ...dirs.filter((dir) => dir !== folder && isKept(dir))].slice(0, 10))
}
