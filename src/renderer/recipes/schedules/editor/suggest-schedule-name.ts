/** Returns the suggested name of a job, based on the recipe's title. */
export function suggestScheduleName(title: string): string {
  const name = title.toLowerCase().replace(/[^a-z0-9]+/g, '-')
  return /[^-]/.test(name) ? name : 'recipe'
}
