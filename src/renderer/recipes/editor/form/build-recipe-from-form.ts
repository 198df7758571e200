import type { Recipe, RecipeExtension, RecipeParameter, RecipeSettings } from '../../../../shared/protocol/recipes.ts'
import { hasText, type RecipeFormValues, tidySubRecipe } from './recipe-form-values.ts'

/**
 * Returns a parameter as it will be saved. If the user has changed the parameter in a way that hides its default or its
 * options, these are left out. Those that the form has never shown are kept.
 */
function buildParameter(
  { key, input_type, requirement, description, ...held }: RecipeParameter,
  original?: Recipe,
): RecipeParameter {
  const before = original?.parameters?.find((parameter) => parameter.key === key)
  const unshown = {
    default: before?.requirement === requirement && held.default && before.default,
    options: before?.input_type === input_type && held.options && before.options,
  }
  const preset = requirement === 'optional' ? held.default : unshown.default
  const options = input_type === 'select' ? held.options?.filter(hasText) : unshown.options
  return {
    key,
    input_type: input_type ?? 'string',
    requirement,
    description,
    ...(preset && { default: preset }),
    ...(options && { options }),
  }
}

function buildExtension({ enabled: _, available_tools, ...rest }: RecipeExtension & { enabled?: boolean }) {
  return available_tools?.length ? { ...rest, available_tools } : rest
}

function buildResponse(jsonSchema: string): Recipe['response'] {
  if (!hasText(jsonSchema)) return
  try {
    return { json_schema: JSON.parse(jsonSchema) }
  } catch (error) {
    console.warn('Invalid JSON schema provided:', error)
  }
}

function buildSettings(
  { model, provider }: RecipeFormValues,
  original: Recipe['settings'],
): RecipeSettings | undefined {
  const { marlo_model: _model, marlo_provider: _provider, ...others } = original ?? {}
  const settings = {
    ...others,
    ...(model !== undefined && { marlo_model: model || null }),
    ...(provider !== undefined && { marlo_provider: provider || null }),
  }
  return Object.values(settings).some((value) => value !== null && value !== undefined) ? settings : undefined
}

/**
 * Builds the recipe to save. Properties that the form doesn't edit are taken from `original`. The engine adds the
 * version of a new recipe.
 */
export function buildRecipeFromForm(values: RecipeFormValues, original?: Recipe): Recipe {
  const { title, description, instructions, prompt, activities, subRecipes } = values
  return {
    ...(original as Recipe),
    title,
    description,
    instructions,
    activities,
    prompt: prompt || undefined,
    parameters: values.parameters.map((parameter) => buildParameter(parameter, original)),
    response: buildResponse(values.jsonSchema),
    sub_recipes: subRecipes.length > 0 ? subRecipes.map(tidySubRecipe) : undefined,
    extensions: values.extensions?.map(buildExtension),
    settings: buildSettings(values, original?.settings),
  }
}
