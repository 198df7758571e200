import type { CopiedFiles } from '../../../shared/channels.ts'
import { isRecord, membersOf } from '../../../shared/is-record.ts'
import { parsedJson } from '../../../shared/parsed-json.ts'
import { globalSkillsDir } from '../../engine/skills/skills-client.ts'
import { textOf } from './source-files.ts'

/** It lies with the skills, so that whoever copies or restores these has it, too. */
const recordPath = () => `${globalSkillsDir()}/.imported.json`

/** What the files of each skill were known by when the last import left them, by its install path. */
export const leftByImports = async () => membersOf(parsedJson((await textOf(recordPath())) ?? ''))

export async function noteLeft(installPath: string, copied: CopiedFiles) {
  const left = Object.entries(copied).map(([path, { fingerprint }]) => [path, fingerprint])
  const record = { ...(await leftByImports()), [installPath]: Object.fromEntries(left) }
  // A project's skills may be the first that the person has.
  await window.desktopBridge.ensureDirectory(globalSkillsDir())
  await window.desktopBridge.writeFile(recordPath(), JSON.stringify(record))
}

/** The files that are neither as in the source nor as the last import left them: somebody has written in them. */
export const writtenByHand = (copied: CopiedFiles, left: unknown): string[] =>
  Object.entries(copied).flatMap(([path, { isSame, fingerprint }]) =>
    isSame || (isRecord(left) && left[path] === fingerprint) ? [] : path,
  )
