export const RECIPE_LINK_PREFIX = 'quorvane-agent://recipe?config='

export const recipeLink = (recipe: object) =>
  RECIPE_LINK_PREFIX + Buffer.from(JSON.stringify(recipe)).toString('base64url')
