import { existsSync, readdirSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { parse, stringify } from 'yaml'
import { isRecord } from '../../../src/shared/is-record.ts'
import type { SourceRecord, SourceTarget, SourceType } from '../../../src/shared/protocol/sources.ts'
import { notFound, refused } from '../failures.ts'
import { fullPath } from './folders.ts'
import { readWhole, writeWhole } from './saved-file.ts'
import type { World } from './world.ts'

/** Where sources of a kind lie below a folder. A skill is a folder with a text in it, everything else one text. */
const places: Partial<Record<SourceType, string>> = {
  skill: 'skills',
  subrecipe: 'subrecipes',
  vevev: 'agents',
  project: 'projects',
}

interface Root {
  folder: string
  global: boolean
}

const globalRoot = (world: World, type: SourceType): Root => ({
  folder: type === 'skill' ? world.skillsFolder : join(world.configFolder, places[type] ?? type),
  global: true,
})
const projectRoot = (type: SourceType, projectDir: string): Root => ({
  folder: join(fullPath(projectDir), '.agents', places[type] ?? type),
  global: false,
})

const textFile = (type: SourceType, path: string) => (type === 'skill' ? join(path, 'SKILL.md') : path)

const builtinSkills: SourceRecord[] = [
  {
    type: 'builtinSkill',
    name: 'review',
    description: 'Reads a change like a careful colleague and says what to mend first.',
    content: '# Review\n\nRead the change as a whole, then file by file. Name the most important fault first.\n',
    path: 'builtin:review',
    global: true,
    writable: false,
  },
]

export function listSources(world: World, type: SourceType, projectDir?: string | null): SourceRecord[] {
  if (type === 'builtinSkill') return builtinSkills
  if (!places[type]) return []
  const roots = [...(projectDir ? [projectRoot(type, projectDir)] : []), globalRoot(world, type)]
  return roots.flatMap(({ folder, global }) => {
    const names = existsSync(folder) ? readdirSync(folder) : []
    return names.flatMap((name) => {
      const path = join(folder, name)
      return existsSync(textFile(type, path)) && !name.startsWith('.') ? [readSource(type, path, global)] : []
    })
  })
}

function readSource(type: SourceType, path: string, global: boolean): SourceRecord {
  const common = { type, path, global, writable: true, ...(type === 'skill' && { supportingFiles: otherFiles(path) }) }
  const name = basename(path).replace(/\.md$/, '')
  const text = readWhole(textFile(type, path)) ?? ''
  const [, head, content = text] = /^---\r?\n([\s\S]*?)\r?\n---\r?\n?([\s\S]*)$/.exec(text) ?? []
  try {
    const facts: unknown = parse(head ?? '')
    const { name: given = name, description = '', ...properties } = isRecord(facts) ? facts : {}
    return {
      ...common,
      name: String(given),
      description: String(description),
      content: content.replace(/^\n/, ''),
      properties,
    }
  } catch (error) {
    const readError = (error as Error).message.split('\n', 1)[0]
    return { ...common, name, description: '', content: text, properties: { readError } }
  }
}

const otherFiles = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((file) => file.isFile() && file.name !== 'SKILL.md')
    .map((file) => join(file.parentPath, file.name))

type Written = Pick<SourceRecord, 'name' | 'description' | 'content'> & { properties?: Record<string, unknown> | null }

function write(type: SourceType, path: string, { name, description, content, properties }: Written) {
  writeWhole(textFile(type, path), `---\n${stringify({ name, description, ...properties })}---\n\n${content}`)
}

export function createSource(world: World, type: SourceType, source: Written, target: SourceTarget): SourceRecord {
  if (!places[type]) throw refused('Sources of this kind cannot be written here.')
  const root =
    target.scope === 'global'
      ? globalRoot(world, type)
      : projectRoot(type, target.scope === 'projectDir' ? target.projectDir : folderOfProject(world, target.projectId))
  const file = source.name
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{N}_-]+/gu, '-')
    .replace(/^-+|-+$/g, '')
  if (!file) throw refused('A name is needed.')
  const path = join(root.folder, type === 'skill' ? file : `${file}.md`)
  if (existsSync(path)) throw refused(`There is “${source.name}” already.`)
  write(type, path, source)
  return readSource(type, path, root.global)
}

function folderOfProject(world: World, id: string): string {
  const project = listSources(world, 'project').find(({ path }) => basename(path, '.md') === id)
  const folder = project?.properties?.workingDir
  if (typeof folder !== 'string') throw notFound('The folder of this project is not known.')
  return folder
}

/** Only what is listed can be changed, whatever path is given. */
export function findSource(world: World, type: SourceType, path: string, projectDir?: string | null): SourceRecord {
  const source = listSources(world, type, projectDir).find((known) => known.path === path)
  if (!source) throw notFound('It is no longer there.')
  return source
}

export function updateSource(
  world: World,
  type: SourceType,
  path: string,
  changed: Written,
  projectDir?: string | null,
) {
  const source = findSource(world, type, path, projectDir)
  if (!source.writable) throw refused(`“${source.name}” cannot be changed.`)
  const { readError: _readError, ...properties } = source.properties ?? {}
  write(type, path, { ...changed, properties: changed.properties ?? properties })
  return readSource(type, path, source.global)
}

export function removeSource(world: World, type: SourceType, path: string, projectDir?: string | null) {
  const source = findSource(world, type, path, projectDir)
  if (!source.writable) throw refused(`“${source.name}” cannot be deleted.`)
  rmSync(path, { recursive: true })
}
