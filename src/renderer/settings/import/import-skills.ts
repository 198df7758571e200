import { errorText } from '../../../shared/error-text.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { tellChange } from '../../engine/reads/reads.ts'
import { createSkill, listSkillSources, updateSkill } from '../../engine/skills/skills-client.ts'
import { skillReadError } from '../../extensions/skills/skill-facts.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import {
  CLAUDE_SKILLS_DIR,
  type ClaudeSkillEntry,
  installedSkill,
  isOutdated,
  SKILL_FILE,
  type SkillScope,
  skillsInstallDir,
} from './claude-skills.ts'
import { withSkillName } from './front-matter.ts'
import { counted, furtherCounts, type ImportSummary, importRows, type MarkRow } from './import-rows.ts'
import { textOf } from './source-files.ts'

export const skillRowKey = ({ dirName }: ClaudeSkillEntry) => `skill:${dirName}`

/** Whether a refusal says that the skill is there already. The word in a path, or a file in a folder's place, does not. */
export function saysItExists(error: unknown): boolean {
  const { message, data } = isRecord(error) ? error : { message: errorText(error), data: undefined }
  const words = `${message} ${typeof data === 'string' ? data : JSON.stringify(data)}`
  return /\bexists\b/i.test(words.replace(/\/[^\s"]*/g, '')) && !words.includes('EEXIST')
}

/** Gives the copy its text with a name. Where the text is a link, the copy has none of it yet. */
async function ensureSkillName({ dirName, name, description }: ClaudeSkillEntry, path: string) {
  const text = await textOf(`${CLAUDE_SKILLS_DIR}/${dirName}/${SKILL_FILE}`)
  if (!text) throw new Error(`Its ${SKILL_FILE} is no longer there.`)
  const named = withSkillName(text, name, description)
  if (named !== (await textOf(path)) && !(await window.desktopBridge.writeFile(path, named)))
    throw new Error(`${path} could not be written.`)
}

type Written = 'added' | 'updated' | 'unchanged'

async function copySkill(skill: ClaudeSkillEntry, installPath: string, projectDir: string): Promise<Written> {
  const overwrite = skill.drift?.exists === true
  const copy = await window.desktopBridge.copyDir(`${CLAUDE_SKILLS_DIR}/${skill.dirName}`, installPath, { overwrite })
  if (!copy.ok) throw new Error(copy.error || 'copy failed')
  await ensureSkillName(skill, `${installPath}/${SKILL_FILE}`)
  tellChange('skills')
  // The engine reads a front matter more strictly than the scan, and offers no skill that it cannot read.
  const installed = await installedSkill(installPath, await listSkillSources(projectDir).catch(() => []))
  const readError = installed && skillReadError(installed)
  if (readError) throw new Error(`It was copied, but its ${SKILL_FILE} must be corrected before use: ${readError}`)
  return overwrite ? 'updated' : 'added'
}

async function writeSkill(
  skill: ClaudeSkillEntry,
  installPath: string,
  scope: SkillScope,
  projectDir: string,
): Promise<Written> {
  const text = { name: skill.name, description: skill.description, content: skill.body }
  const installed =
    skill.drift?.exists === false ? undefined : await installedSkill(installPath, await listSkillSources(projectDir))
  if (!installed) {
    const target = scope === 'global' ? { scope } : { scope: 'projectDir' as const, projectDir }
    await answerInTime(createSkill({ ...text, target }))
    return 'added'
  }
  if (!isOutdated(installed, skill)) return 'unchanged'
  await answerInTime(updateSkill({ ...text, path: installed.path, projectDir }))
  return 'updated'
}

export async function importSkills(
  skills: readonly ClaudeSkillEntry[],
  scope: SkillScope,
  workingDir: string,
  mark: MarkRow,
): Promise<ImportSummary> {
  let updated = 0
  const { done, skipped, failed } = await importRows(skills, skillRowKey, mark, async (skill) => {
    const installPath = `${skillsInstallDir(scope, workingDir)}/${skill.name}`
    const writing =
      skill.supportingCount > 0
        ? copySkill(skill, installPath, workingDir)
        : writeSkill(skill, installPath, scope, workingDir)
    const written = await writing.catch((error) => (saysItExists(error) ? 'unchanged' : Promise.reject(error)))
    if (written === 'updated') updated += 1
    return { status: written === 'unchanged' ? 'skipped' : 'done' }
  })
  return {
    text: `Imported ${counted(done - updated, 'skill')}${furtherCounts({ updated, unchanged: skipped, failed })}`,
    hasFailed: failed > 0,
  }
}
