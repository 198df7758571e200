import type { Recipe } from '../../../shared/protocol/recipes.ts'

/** What a recipe would start on this machine: the programs of its extensions, and the checks of its runs. */
export function recipeCommands({ extensions, retry }: Recipe): string[] {
  const programs = (extensions ?? []).flatMap((extension) => {
    if (extension.type !== 'stdio') return []
    const { envs = {}, cmd, args = [] } = extension
    // A variable can make another command of it.
    const variables = Object.entries(envs).map(([name, value]) => `${name}=${value}`)
    return [[...variables, cmd, ...args].join(' ')]
  })
  const checks = [...(retry?.checks ?? []).map(({ command }) => command), retry?.on_failure]
  return [...programs, ...checks.filter((command) => typeof command === 'string' && command !== '')] as string[]
}
