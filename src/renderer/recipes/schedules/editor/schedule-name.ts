/** The name that a recipe's title proposes for its job. */
export function scheduleNameOf(title: string): string {
  const name = title.toLowerCase().replace(/[^a-z0-9]+/g, '-')
  return /[^-]/.test(name) ? name : 'recipe'
}
