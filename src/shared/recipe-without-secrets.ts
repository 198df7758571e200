import { headerSecretKey, placeholderFor, placeholderKeys } from './header-secrets.ts'
import type { Recipe, RecipeExtension } from './protocol/recipes.ts'
import { isSecretName } from './secret-name.ts'

/** A header that only points to a secret. Anything more beside the placeholder may be a secret itself. */
const ONLY_PLACEHOLDER = /^(?:(?:Bearer|Basic|Token) )?\$\{\w+\}$/i

const isPrivate = (name: string) => isSecretName(name) || /Authorization|Cookie/i.test(name)

function extensionWithoutSecrets(extension: RecipeExtension): RecipeExtension {
  if (extension.type !== 'stdio' && extension.type !== 'streamable_http') return extension
  const headers = { ...(extension.type === 'streamable_http' && extension.headers) }
  const variables = Object.entries(extension.envs ?? {})
  const keys = new Set(variables.map(([name]) => name).filter(isPrivate))

  for (const [name, value] of Object.entries(headers)) {
    if (!value || !isPrivate(name)) continue
    // A variable that fills such a header is as secret as the header, whatever its own name.
    for (const key of placeholderKeys(value)) if (extension.envs?.[key] !== undefined) keys.add(key)
    if (ONLY_PLACEHOLDER.test(value)) continue
    const key = headerSecretKey(extension.name, name)
    headers[name] = placeholderFor(key)
    keys.add(key)
  }

  if (keys.size === 0) return extension
  return {
    ...extension,
    ...(extension.envs && { envs: Object.fromEntries(variables.filter(([name]) => !keys.has(name))) }),
    ...(Object.keys(headers).length > 0 && { headers }),
    env_keys: [...new Set([...(extension.env_keys ?? []), ...keys])],
  }
}

/** A recipe as others may get it: in place of its secrets it names them, and each person's engine fills in their own. */
export const recipeWithoutSecrets = (recipe: Recipe): Recipe =>
  recipe.extensions ? { ...recipe, extensions: recipe.extensions.map(extensionWithoutSecrets) } : recipe
