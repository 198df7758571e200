import { expect, test, vi } from 'vitest'
import { validateRecipeDeepLink } from './validate-recipe-deep-link.ts'

const decode = vi.hoisted(() => vi.fn(async ({ deeplink }) => ({ recipe: JSON.parse(deeplink) })))
vi.mock('../../engine/connection/engine-connection.ts', () => ({
  getEngineClient: async () => ({ marlo: { recipesDecode_unstable: decode } }),
}))

const recipe = { title: 'T', description: 'D', prompt: 'P' }
const link = (changes = {}) => `quorvane-agent://recipe?config=${JSON.stringify({ ...recipe, ...changes })}`

test.each([
  [` ${link()}\n`, recipe, 1],
  [link({ extensions: [] }).replace('quorvane-agent', 'marlo'), recipe, 1],
  [link({ prompt: '' }), null, 1],
  [link({ description: '' }), null, 1],
  [link().slice(0, -4), null, 1],
  ['quorvane-agent://recipe?config=', null, 0],
  ['quorvane-agent://extension?cmd=npx', null, 0],
])('validates the recipe link %s', async (text, wanted, calls) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  decode.mockClear()
  expect(await validateRecipeDeepLink(text)).toEqual(wanted)
  expect(decode).toHaveBeenCalledTimes(calls)
})
