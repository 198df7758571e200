type Values = Readonly<Record<string, string>>

/** Fills a recipe's text: each "{{ key }}" becomes the value of that key. Keys without a value stay as they are. */
export const substituteRecipeParameters = (text: string, values: Values): string =>
  text.replace(/\{\{\s*([^{}]+?)\s*\}\}/g, (whole, key) => (Object.hasOwn(values, key) ? values[key]! : whole))

const INTRO = /^message:/i

/** What a recipe says at its beginning, and what it offers to do. */
export function recipeActivityTexts(activities: readonly string[], values: Values) {
  const filled = (text: string) => substituteRecipeParameters(text, values)
  const at = activities.findIndex((activity) => INTRO.test(activity))
  return {
    intro: at < 0 ? undefined : filled(activities[at]!.replace(INTRO, '').trim()),
    pills: activities.filter((_, index) => index !== at).map(filled),
  }
}
