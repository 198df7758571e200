import { lstatSync } from 'node:fs'
import { basename, join } from 'node:path'
import { app } from 'electron'
import { changeJsonFile, type JsonFile, readJsonFile } from '../../node/files/json-file.ts'
import { checkFolderOnShare } from '../../node/files/shares.ts'
import { isRecord } from '../../shared/is-record.ts'

interface RecentDirs {
  dirs: string[]
}

const recentDirsPath = () => join(app.getPath('userData'), 'recent-dirs.json')
const recentDirsFile = (path: string): JsonFile<RecentDirs> => ({
  path,
  isValid: (value): value is RecentDirs => isRecord(value) && Array.isArray(value.dirs),
})

function isUsableDir(folder: unknown): folder is string {
  const isThere = typeof folder === 'string' ? checkFolderOnShare(folder) : undefined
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
export function readRecentDirs(path = recentDirsPath()): string[] {
  let stored: string[]
  try {
    stored = readJsonFile(recentDirsFile(path))?.dirs ?? []
  } catch (error) {
    console.error('Error loading recent directories:', error)
    return []
  }
  const dirs = stored.filter(isUsableDir)
  if (dirs.length < stored.length) saveRecentDirs(path, () => dirs)
  return dirs
}

function saveRecentDirs(path: string, change: (dirs: string[]) => string[]): void {
  try {
    changeJsonFile(recentDirsFile(path), (stored) => ({ dirs: change(stored?.dirs ?? []) }))
  } catch (error) {
    console.error('Error saving recent directory:', error)
  }
}

function findDirProblem(folder: string): string | undefined {
  if (checkFolderOnShare(folder) !== undefined) return undefined
  try {
    const info = lstatSync(folder)
    if (info.isSymbolicLink()) return 'Cannot add recent directory: symlinks not allowed for security'
    return info.isDirectory() ? undefined : 'Cannot add recent directory: not a directory'
  } catch {
    return 'Cannot add recent directory: path does not exist or cannot be accessed'
  }
}

export function addRecentDir(folder: string | undefined, path = recentDirsPath()): void {
  if (!folder) return
  const refused = findDirProblem(folder)
  if (refused) console.warn(refused)
  else
    saveRecentDirs(path, (dirs) => [folder, ...dirs.filter((dir) => dir !== folder && isUsableDir(dir))].slice(0, 10))
}
