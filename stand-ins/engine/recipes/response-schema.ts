import { isRecord } from '../../../src/shared/is-record.ts'
import type { Recipe } from '../../../src/shared/protocol/recipes.ts'
import type { Turn } from '../turns/turn.ts'
import { lastAnswer } from './last-answer.ts'

const schemaOf = (recipe: Recipe | undefined) => recipe?.response?.json_schema ?? undefined

/** What the model is told of the form of its answers. */
export function responseInstructions(recipe: Recipe | undefined): string {
  const schema = schemaOf(recipe)
  if (schema === undefined) return ''
  return `When the work is done, your last answer must be JSON that fits this JSON Schema, and nothing else:\n\n${JSON.stringify(schema, null, 2)}`
}

/** Why an answer does not fit, if so. Throws when the schema itself is none. */
async function misfitOf(schema: unknown, answer: string): Promise<string | undefined> {
  // `$async` would make a promise of the verdict.
  const { $schema: draft, $async: _async, ...rules } = isRecord(schema) ? schema : {}
  // Loaded only now: few chats have a schema.
  const Checker = /20(19|20)-/.test(String(draft))
    ? (await import('ajv/dist/2020.js')).Ajv2020
    : (await import('ajv')).Ajv
  const checker = new Checker({ strict: false, validateFormats: false, allErrors: true })
  const fits = checker.compile(isRecord(schema) ? rules : (schema as boolean))
  // Models like to fence what they are told to give bare.
  const [, json = answer] = /^\s*```\w*\s*\n([\s\S]*?)```\s*$/.exec(answer) ?? []
  let value: unknown
  try {
    value = JSON.parse(json)
  } catch {
    return 'it is not JSON'
  }
  return fits(value) ? undefined : checker.errorsText(fits.errors?.slice(0, 5), { dataVar: 'answer', separator: '; ' })
}

/** For one turn: looks at each answer that would end it, and says whether the model has to answer once more. */
export function createResponseCheck(turn: Turn): () => Promise<boolean> {
  let hasAsked = false
  return async () => {
    const schema = schemaOf(turn.session.facts.recipe)
    if (schema === undefined) return false
    const misfit = await misfitOf(schema, lastAnswer(turn.session)).catch(({ message }: Error) =>
      turn.note(`The answer was not checked, because the recipe’s response schema is not valid: ${message}`),
    )
    if (!misfit) return false
    if (hasAsked) {
      turn.note(`The answer does not fit the recipe’s response schema: ${misfit}.`)
      return false
    }
    hasAsked = true
    turn.addForModel(
      `Your answer does not fit the JSON Schema: ${misfit}. Answer again, with JSON that fits and nothing else.`,
    )
    return true
  }
}
