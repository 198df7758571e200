import { existsSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, relative, sep } from 'node:path'
import { isInside } from '../../../src/main/folders/path-roots.ts'
import { isWithin, realPath } from './real-path.ts'

/**
 * What a yes for good covers when it is given for a file outside the chat's folder: a folder with all below it, which then
 * ends with a slash, or that file alone.
 */
export function coveredWith(path: string, isReading: boolean, chatFolder: string, home = realPath(homedir())): string {
  // What lies there belongs to programs, and may hold keys.
  if (isInside(path, home) && relative(home, path).startsWith('.')) return path
  const repository = isReading ? repositoryOf(path) : undefined
  if (repository && !isWithin(home, repository)) return join(repository, sep)
  const folder = statSync(path, { throwIfNoEntry: false })?.isDirectory() ? path : dirname(path)
  const holdsMore = isWithin(home, folder) || isWithin(chatFolder, folder)
  return holdsMore ? path : join(folder, sep)
}

/** The nearest folder with a `.git` in it, which is a file in a worktree. */
function repositoryOf(path: string): string | undefined {
  if (existsSync(join(path, '.git'))) return path
  const above = dirname(path)
  return above === path ? undefined : repositoryOf(above)
}

/** The root alone ends with a slash too, but is never covered with all below it. */
export const isCovered = (path: string, covered: string) =>
  path === covered || (covered.endsWith(sep) && dirname(covered) !== covered && join(path, sep).startsWith(covered))
