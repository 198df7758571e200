import { cancelSessionElicitations } from './elicitations.ts'
import { cancelSessionPermissions } from './permissions.ts'
import { cancelRecipeParameters, getRecipeParameterRequests } from './recipe-parameters.ts'

/**
 * A question ends with its turn, whoever ended that. Whoever calls it takes care of the chat's state, and may have
 * something to say to the engine first.
 */
export function endQuestions(sessionId: string, first?: Promise<unknown>) {
  cancelSessionPermissions(sessionId, first)
  cancelSessionElicitations(sessionId, first)
  for (const asked of getRecipeParameterRequests()) if (asked.sessionId === sessionId) cancelRecipeParameters(asked.id)
}
