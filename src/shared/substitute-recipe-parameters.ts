export type RecipeValues = Readonly<Record<string, string>>

/** Fills a recipe's text: each "{{ key }}" becomes the value of that key. Keys without a value stay as they are. */
export const substituteRecipeParameters = (text: string, values: RecipeValues): string =>
  text.replace(/\{\{\s*([^{}]+?)\s*\}\}/g, (whole, key) => (Object.hasOwn(values, key) ? values[key]! : whole))
