import { execFile } from 'node:child_process'

/** The folders of a repository's worktrees. Empty if the folder isn't in a repository. */
export const listGitWorktrees = (folder: string): Promise<string[]> =>
  new Promise((resolve) => {
    if (!folder?.trim()) return resolve([])
    execFile('git', ['-C', folder, 'worktree', 'list', '--porcelain'], { timeout: 3000 }, (error, output) => {
      const mark = 'worktree '
      const paths = error ? [] : output.split('\n').filter((line) => line.startsWith(mark))
      resolve([...new Set(paths.map((line) => line.slice(mark.length).trim()).filter(Boolean))])
    })
  })
