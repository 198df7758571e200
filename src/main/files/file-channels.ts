import { existsSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname } from 'node:path'
import { errorText } from '../../shared/error-text.ts'
import { handle } from '../channels.ts'
import { expandHome } from '../folders/path-roots.ts'
import { askForFiles, askWhereToSave } from './dialogs.ts'
import { copyFolder, skillDrift } from './folder-copies.ts'
import { gitWorktreeDirs } from './git-worktrees.ts'
import { ensureDirectory, listFiles, listFolder, readPageFile, writePageFile } from './page-files.ts'
import { addProject, listProjects, removeProject } from './projects.ts'
import { readRecentDirs, rememberRecentDir } from './recent-dirs.ts'

export function registerFolderChannels(): void {
  handle('directory-chooser', (event, defaultPath) =>
    askForFiles(event, {
      properties: ['openDirectory', 'createDirectory'],
      defaultPath: (typeof defaultPath === 'string' && expandHome(defaultPath)) || homedir(),
    }),
  )
  handle('add-recent-dir', (_event, folder) => rememberRecentDir(folder))
  handle('list-recent-dirs', () => readRecentDirs())
  handle('list-git-worktree-dirs', (_event, folder) => gitWorktreeDirs(expandHome(folder)))
  handle('list-projects', () => listProjects())
  handle('add-project', (_event, folder) => addProject(expandHome(folder)))
  handle('remove-project', (_event, folder) => removeProject(expandHome(folder)))
}

function startOfSelection(path: string | undefined): string {
  const start = path && expandHome(path)
  if (!start) return homedir()
  if (existsSync(start)) return statSync(start).isDirectory() ? start : dirname(start)
  console.warn(`Default path does not exist: ${start}, falling back to home directory`)
  return homedir()
}

export function registerSelectionDialogs(): void {
  handle('select-file-or-directory', async (event, defaultPath) => {
    const { canceled, filePaths } = await askForFiles(event, {
      properties: process.platform === 'darwin' ? ['openFile', 'openDirectory'] : ['openFile'],
      defaultPath: startOfSelection(defaultPath),
    })
    return (!canceled && filePaths[0]) || null
  })
  handle('select-import-session-file', async (event) => {
    const { canceled, filePaths } = await askForFiles(event, {
      title: 'Import session',
      defaultPath: homedir(),
      properties: ['openFile', 'showHiddenFiles'],
      filters: [
        { name: 'Session files', extensions: ['json', 'jsonl'] },
        { name: 'All files', extensions: ['*'] },
      ],
    })
    const filePath = filePaths[0]
    if (canceled || !filePath) return null
    try {
      return { filePath, contents: await readFile(filePath, 'utf8') }
    } catch (error) {
      return { filePath, contents: '', error: errorText(error) }
    }
  })
}

export function registerFileChannels(): void {
  handle('read-file', (_event, path, folder) => readPageFile(path, folder))
  handle('write-file', (_event, path, text, folder) => writePageFile(path, text, folder))
  handle('ensure-directory', (_event, path) => ensureDirectory(path))
  handle('list-files', (_event, folder, ending) => listFiles(folder, ending))
  handle('list-folder', (_event, folder) => listFolder(folder))
  handle('copy-dir', (_event, source, destination, options) => copyFolder(source, destination, options))
  handle('skill-drift', (_event, source, installed) => skillDrift(source, installed))
  handle('show-save-dialog', (event, options) => askWhereToSave(event, options))
}
