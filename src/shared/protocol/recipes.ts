import { engineExtensions, extensionBasics } from './extensions.ts'
import { method, nothing } from './method.ts'
import {
  any,
  boolean,
  flag,
  list,
  listOrEmpty,
  map,
  maybe,
  number,
  type Out,
  oneOf,
  optional,
  record,
  string,
  uint,
  union,
  variants,
  withDefault,
} from './schema.ts'

/** An extension as recipe files write it, unlike `ExtensionEntry`. */
export const RecipeExtension = variants('type', {
  ...engineExtensions,
  stdio: {
    name: string,
    cmd: string,
    args: optional(list(string)),
    envs: optional(map(string)),
    env_keys: optional(list(string)),
    timeout: maybe(uint),
    cwd: maybe(string),
    ...extensionBasics,
  },
  streamable_http: {
    name: string,
    uri: string,
    envs: optional(map(string)),
    env_keys: optional(list(string)),
    headers: optional(map(string)),
    timeout: maybe(uint),
    socket: maybe(string),
    ...extensionBasics,
  },
})
export type RecipeExtension = Out<typeof RecipeExtension>

export const RecipeSettings = record({
  marlo_provider: maybe(string),
  marlo_model: maybe(string),
  temperature: maybe(number),
  /** Turns of the agent before the person is asked. */
  max_turns: maybe(uint),
})
export type RecipeSettings = Out<typeof RecipeSettings>

export const RecipeAuthor = record({ contact: maybe(string), metadata: maybe(string) })
export type RecipeAuthor = Out<typeof RecipeAuthor>

export const RecipeParameter = record({
  key: string,
  input_type: oneOf('string', 'number', 'boolean', 'date', 'file', 'select'),
  requirement: oneOf('required', 'optional', 'user_prompt'),
  description: string,
  default: maybe(string),
  /** For "select". */
  options: maybe(list(string)),
})
export type RecipeParameter = Out<typeof RecipeParameter>

export const RecipeResponse = record({ json_schema: optional(any) })
export type RecipeResponse = Out<typeof RecipeResponse>

export const SubRecipe = record({
  name: string,
  path: string,
  values: maybe(map(string)),
  /** Repeated runs go one after another instead of side by side. */
  sequential_when_repeated: flag,
  description: maybe(string),
})
export type SubRecipe = Out<typeof SubRecipe>

export const RetryCheck = record({ command: string, type: oneOf('shell') })
export type RetryCheck = Out<typeof RetryCheck>

export const RecipeRetry = record({
  max_retries: uint,
  /** Shell commands that check a run. */
  checks: listOrEmpty(RetryCheck),
  on_failure: maybe(string),
  timeout_seconds: maybe(uint),
  on_failure_timeout_seconds: maybe(uint),
})
export type RecipeRetry = Out<typeof RecipeRetry>

export const Recipe = record({
  version: withDefault(string, '1.0.0'),
  title: string,
  description: string,
  /** For the agent; may hold placeholders such as `{{parameter_name}}`, as may `prompt`. */
  instructions: maybe(string),
  /** Placed in the composer when the recipe starts. */
  prompt: maybe(string),
  extensions: maybe(list(RecipeExtension)),
  settings: maybe(RecipeSettings),
  /** The line above and the buttons in the recipe's session. */
  activities: maybe(list(string)),
  author: maybe(RecipeAuthor),
  parameters: maybe(list(RecipeParameter)),
  response: maybe(RecipeResponse),
  sub_recipes: maybe(list(SubRecipe)),
  retry: maybe(RecipeRetry),
})
export type Recipe = Out<typeof Recipe>

/** All that a run takes from the file of a sub-recipe, or a sentence about why it takes nothing. */
export const SubRecipeText = union(string, Recipe)
export type SubRecipeText = Out<typeof SubRecipeText>

export const SavedRecipe = record({
  id: string,
  recipe: Recipe,
  file_path: string,
  last_modified: string,
  schedule_cron: maybe(string),
  slash_command: maybe(string),
})
export type SavedRecipe = Out<typeof SavedRecipe>

export const recipeMethods = {
  '_marlo/unstable/recipes/encode': method({ recipe: Recipe }, { deeplink: string }),
  '_marlo/unstable/recipes/decode': method({ deeplink: string }, { recipe: Recipe }),
  '_marlo/unstable/recipes/scan': method({ recipe: Recipe }, { has_security_warnings: boolean }),
  '_marlo/unstable/recipes/parse': method({ content: string }, { recipe: Recipe }),
  '_marlo/unstable/recipes/to-yaml': method({ recipe: Recipe }, { yaml: string }),
  '_marlo/unstable/recipes/create': method({ sessionId: string }, { recipe: Recipe }),
  /** In the order of `sub_recipes`. Their paths begin beside the recipe's file, or without one in the folder. */
  '_marlo/unstable/recipes/sub-recipes': method(
    { recipe: Recipe, file_path: maybe(string), working_dir: string },
    { texts: list(SubRecipeText) },
  ),
  '_marlo/unstable/recipes/save': method(
    { recipe: Recipe, id: maybe(string) },
    { id: string, file_name: string, file_path: string },
  ),
  '_marlo/unstable/recipes/list': method({ working_dir: string }, { recipes: list(SavedRecipe) }),
  '_marlo/unstable/recipes/delete': method({ id: string }, nothing),
  '_marlo/unstable/recipes/schedule': method(
    { id: string, cron_schedule: maybe(string), working_dir: string },
    nothing,
  ),
  '_marlo/unstable/recipes/slash-command': method({ id: string, slash_command: maybe(string) }, nothing),
}
