import type { Recipe } from '../../../shared/protocol/recipes.ts'

/** What a recipe would start on this machine: the programs of its extensions, and the checks of its runs. */
export function recipeCommands({ extensions, retry }: Recipe): string[] {
  const programs = (extensions ?? []).flatMap((extension) =>
    extension.type === 'stdio' ? [[extension.cmd, ...(extension.args ?? [])].join(' ')] : [],
  )
  const checks = [...(retry?.checks ?? []).map(({ command }) => command), retry?.on_failure]
  return [...programs, ...checks.filter((command) => typeof command === 'string' && command !== '')] as string[]
}
