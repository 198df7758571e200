import { existsSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname } from 'node:path'
import { readUntrustedText } from '../../node/files/guarded-read.ts'
import { expandHome } from '../../node/folders/path-roots.ts'
import { errorText } from '../../shared/error-text.ts'
import { handleRequest } from '../channels.ts'
import { showOpenDialog, showSaveDialog } from './dialogs.ts'
import { compareSkillCopy, copyFolder } from './folder-copies.ts'
import { listGitWorktrees } from './git-worktrees.ts'
import { ensureDirectory, listFiles, listFolder, readPageFile, writePageFile } from './page-files.ts'
import { addProject, listProjects, removeProject } from './projects.ts'
import { addRecentDir, readRecentDirs } from './recent-dirs.ts'

export function registerFolderChannels(): void {
  handleRequest('directory-chooser', (event, defaultPath) =>
    showOpenDialog(event, {
      properties: ['openDirectory', 'createDirectory'],
      defaultPath: (typeof defaultPath === 'string' && expandHome(defaultPath)) || homedir(),
    }),
  )
  handleRequest('add-recent-dir', (_event, folder) => addRecentDir(folder))
  handleRequest('list-recent-dirs', () => readRecentDirs())
  handleRequest('list-git-worktree-dirs', (_event, folder) => listGitWorktrees(expandHome(folder)))
  handleRequest('list-projects', () => listProjects())
  handleRequest('add-project', (_event, folder) => addProject(expandHome(folder)))
  handleRequest('remove-project', (_event, folder) => removeProject(expandHome(folder)))
}

function initialDialogPath(path: string | undefined): string {
  const start = path && expandHome(path)
  if (!start) return homedir()
  if (existsSync(start)) return statSync(start).isDirectory() ? start : dirname(start)
  console.warn(`Default path does not exist: ${start}, falling back to home directory`)
  return homedir()
}

export function registerSelectionDialogs(): void {
  handleRequest('select-file-or-directory', async (event, defaultPath) => {
    const { canceled, filePaths } = await showOpenDialog(event, {
      properties: process.platform === 'darwin' ? ['openFile', 'openDirectory'] : ['openFile'],
      defaultPath: initialDialogPath(defaultPath),
    })
    return (!canceled && filePaths[0]) || null
  })
  handleRequest('select-import-session-file', async (event) => {
    const { canceled, filePaths } = await showOpenDialog(event, {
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
      return { filePath, contents: await readUntrustedText(filePath, Number.POSITIVE_INFINITY) }
    } catch (error) {
      return { filePath, contents: '', error: errorText(error) }
    }
  })
}

export function registerFileChannels(): void {
  handleRequest('read-file', (_event, path, folder) => readPageFile(path, folder))
  handleRequest('write-file', (_event, path, text, folder) => writePageFile(path, text, folder))
  handleRequest('ensure-directory', (_event, path) => ensureDirectory(path))
  handleRequest('list-files', (_event, folder, ending) => listFiles(folder, ending))
  handleRequest('list-folder', (_event, folder) => listFolder(folder))
  handleRequest('copy-dir', (_event, source, destination, options) => copyFolder(source, destination, options))
  handleRequest('skill-drift', (_event, source, installed) => compareSkillCopy(source, installed))
  handleRequest('show-save-dialog', (event, options) => showSaveDialog(event, options))
}
