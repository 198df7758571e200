import type { RecipeParameterAnswer } from '../../../shared/protocol/engine-calls.ts'
import type { RecipeParameter } from '../../../shared/protocol/recipes.ts'
import { createStore } from '../../stores/create-store.ts'

/** The engine asks which values the parameters of a recipe take. */
export interface RecipeParameterRequest {
  id: string
  sessionId: string
  parameters: RecipeParameter[]
  /** Those with which the window was opened. */
  initialValues: Record<string, string>
}

const store = createStore<readonly RecipeParameterRequest[]>([])
const answers = new Map<string, (answer: RecipeParameterAnswer) => void>()

export function handleRecipeParameterRequest(
  question: Pick<RecipeParameterRequest, 'sessionId' | 'parameters'>,
): Promise<RecipeParameterAnswer> {
  const id = `acp_recipe_params_${crypto.randomUUID()}`
  const initialValues = window.appConfig.get('recipeParameters') ?? {}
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
