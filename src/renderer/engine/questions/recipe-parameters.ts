import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import { withoutLongGaps } from '../../../shared/long-gaps.ts'
import type { RecipeParameterAnswer } from '../../../shared/protocol/engine-calls.ts'
import type { RecipeParameter } from '../../../shared/protocol/recipes.ts'
import { createStore } from '../../stores/create-store.ts'
import { chatSessionReader } from '../chat/chat-session-store.ts'

/** The engine asks which values the parameters of a recipe take. */
interface RecipeParameterRequest {
  id: string
  sessionId: string
  parameters: RecipeParameter[]
  /** Those that its link brought. */
  initialValues: Record<string, string>
}

type Question = Pick<RecipeParameterRequest, 'sessionId' | 'parameters'>

const store = createStore<readonly RecipeParameterRequest[]>([])
const answers = new Map<string, (answer: RecipeParameterAnswer) => void>()

/** What a field for numbers shows. It stays empty for others, such as 0x1F. */
const NUMBER = /^-?(\d+(\.\d+)?|\.\d+)(e[-+]?\d+)?$/i

/** Whoever gives a link chooses no more than the recipe leaves open, and writes nothing that would not be seen. */
function linkedValue({ key, input_type, options }: RecipeParameter, given: Record<string, string>) {
  if (!Object.hasOwn(given, key)) return
  const value = withoutLongGaps(withoutHiddenCharacters(given[key]!))
  if (input_type === 'boolean') return /^(true|false)$/i.test(value) ? value.toLowerCase() : undefined
  if (input_type === 'select' && options?.length) return options.includes(value) ? value : undefined
  if (input_type === 'number') return NUMBER.test(value) && Number.isFinite(Number(value)) ? value : undefined
  return value
}

/** The recipes that are being started here and have not asked yet. */
const starting = new Set<{ isOfLink: boolean }>()

/** Starts a recipe. The values that came with the window's link are for the question of that link's recipe alone. */
export async function startingRecipe<T>(isOfLink: boolean, start: () => Promise<T>): Promise<T> {
  const recipe = { isOfLink }
  starting.add(recipe)
  try {
    return await start()
  } finally {
    starting.delete(recipe)
  }
}

function takeLinkedValues({ sessionId, parameters }: Question): Record<string, string> {
  // A chat that is open here asks for another recipe, by its command.
  if (chatSessionReader.getSnapshot(sessionId)?.session) return {}
  const isForLink = starting.size === 1 && [...starting].every(({ isOfLink }) => isOfLink)
  starting.clear()
  const given = (isForLink && window.appConfig.get('recipeParameters')) || {}
  const values = parameters.map((parameter) => [parameter.key, linkedValue(parameter, given)])
  return Object.fromEntries(values.filter(([, value]) => value !== undefined))
}

export function handleRecipeParameterRequest(question: Question): Promise<RecipeParameterAnswer> {
  const id = `acp_recipe_params_${crypto.randomUUID()}`
  const initialValues = takeLinkedValues(question)
  return new Promise((answer) => {
    answers.set(id, answer)
    store.set([...store.get(), { id, ...question, initialValues }])
  })
}

function end(id: string, answer: RecipeParameterAnswer): boolean {
  const waiting = answers.get(id)
  if (!waiting) return false
  answers.delete(id)
  store.set(store.get().filter((request) => request.id !== id))
  waiting(answer)
  return true
}

/** False when the request no longer waits. */
export const submitRecipeParameters = (id: string, values: Record<string, string>) =>
  end(id, { action: 'submit', values })

export function cancelRecipeParameters(id: string) {
  end(id, { action: 'cancel' })
}

/** The same list until a request arrives or ends. */
export const getRecipeParameterRequests = store.get
export const subscribeRecipeParameterRequests = store.subscribe

/** The connection is gone, and with it whoever asked. */
export function endRecipeParameters() {
  for (const { id } of store.get()) cancelRecipeParameters(id)
}
