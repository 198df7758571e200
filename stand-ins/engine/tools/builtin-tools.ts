import { builtinExtensions, inputSchemaOf, platformExtensions, toolsOfBuiltin } from '../world/builtin-extensions.ts'
import { forget, forgetCategory, recall, remember, tellMemories } from '../world/memories.ts'
import { listSources } from '../world/sources.ts'
import type { World } from '../world/world.ts'
import type { Tool } from './toolbox.ts'

type Input = Record<string, unknown>

/** What a built-in tool does, and gives as its result. */
interface Work {
  looksOnly?: boolean
  run: (world: World, cwd: string, input: Input) => string
}

const works: Record<string, Work> = {
  memory__remember_memory: {
    run: (world, cwd, input) => {
      const tags = Array.isArray(input.tags) ? input.tags.map(String) : []
      remember(world, { ...placeOf(cwd, input), text: given(input, 'data'), tags })
      return 'It is remembered.'
    },
  },
  memory__retrieve_memories: { looksOnly: true, run: (world, cwd, input) => recall(world, placeOf(cwd, input)) },
  memory__remove_specific_memory: {
    run: (world, cwd, input) => {
      forget(world, placeOf(cwd, input), given(input, 'memory_content'))
      return 'It is forgotten.'
    },
  },
  memory__remove_memory_category: {
    run: (world, cwd, input) => {
      forgetCategory(world, placeOf(cwd, input))
      return 'The whole category is forgotten.'
    },
  },
  skills__load: {
    looksOnly: true,
    run: (world, cwd, input) => {
      const source = given(input, 'source')
      const skill = skillsOf(world, cwd).find(({ name }) => name === source)
      if (!skill) throw new Error(`There is no skill “${source}”.`)
      return `The skill lies in ${skill.path}.\n\n${skill.content}`
    },
  },
}

function given(input: Input, name: string): string {
  const value = input[name]
  if (typeof value !== 'string' || !value.trim()) throw new Error(`“${name}” is missing; it must be a text.`)
  return value.trim()
}

const placeOf = (cwd: string, input: Input) => ({
  category: given(input, 'category'),
  cwd: input.is_global === true ? undefined : cwd,
})

const skillsOf = (world: World, cwd: string) =>
  [...listSources(world, 'skill', cwd), ...listSources(world, 'builtinSkill')].filter(
    ({ properties }) => !properties?.readError,
  )

/** What an extension adds to its description, from what the person keeps. */
const additions: Record<string, (world: World, cwd: string) => string> = {
  memory: tellMemories,
  skills: (world, cwd) => {
    const skills = skillsOf(world, cwd).map(({ name, description }) => `- ${name}: ${description}`)
    return `Load a skill before you do what it is for:\n${skills.join('\n')}`
  },
}

export const describeBuiltin = (world: World, cwd: string, name: string): string => {
  const extension = [...builtinExtensions, ...platformExtensions].find((known) => known.name === name)
  return [extension?.description, additions[name]?.(world, cwd)].filter(Boolean).join('\n\n')
}

export const hasRealTools = (extension: string) =>
  extension === 'developer' || Object.keys(works).some((name) => name.startsWith(`${extension}__`))

/** The tools of a built-in extension that this engine can really use. */
export const builtinTools = (world: World, cwd: string, extension: string): Tool[] =>
  toolsOfBuiltin(extension).flatMap((tool) => {
    const name = `${extension}__${tool.name}`
    const work = works[name]
    if (!work) return []
    return {
      name,
      description: tool.description,
      inputSchema: inputSchemaOf(tool),
      use: (input) => ({ name, kind: work.looksOnly ? 'read' : 'other', input }),
      run: (input) => ({ content: [{ type: 'text', text: work.run(world, cwd, input) }] }),
    }
  })
