import { expect, test, vi } from 'vitest'
import { validateRecipeDeepLink } from './validate-recipe-deep-link.ts'

const decode = vi.hoisted(() => vi.fn(async ({ deeplink }) => ({ recipe: JSON.parse(deeplink) })))
vi.mock('../../engine-client/connection/engine-connection.ts', () => ({
  getEngineClient: async () => ({ marlo: { recipesDecode_unstable: decode } }),
}))

const recipe = { title: 'T', description: 'D', prompt: 'P' }
const link = (changes = {}) => `quorvane-agent://recipe?config=${JSON.stringify({ ...recipe, ...changes })}`

test.each([
  ['accepts a recipe link with spaces around it', ` ${link()}\n`, recipe, 1],
  ['accepts a recipe link with the old prefix', link({ extensions: [] }).replace('quorvane-agent', 'marlo'), recipe, 1],
  ['rejects the link of a recipe without a prompt', link({ prompt: '' }), null, 1],
  ['rejects the link of a recipe without a description', link({ description: '' }), null, 1],
  ['rejects a recipe link that was cut off', link().slice(0, -4), null, 1],
  ['rejects a recipe link without a recipe', 'quorvane-agent://recipe?config=', null, 0],
  ['rejects the link of an extension', 'quorvane-agent://extension?cmd=npx', null, 0],
])('%s', async (_, text, wanted, calls) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  decode.mockClear()
  expect(await validateRecipeDeepLink(text)).toEqual(wanted)
  expect(decode).toHaveBeenCalledTimes(calls)
})
