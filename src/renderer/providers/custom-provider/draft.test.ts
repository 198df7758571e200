import { expect, it } from 'vitest'
import {
  applyTemplate,
  EMPTY_PROVIDER_FIELDS,
  fieldProblems,
  type ProviderTemplate,
  parseModelNames,
  removeTemplate,
} from './draft.ts'

it('fills the form from a template, and keeps the key and the headers', () => {
  const model = (id: string, deprecated: boolean) => ({ id, deprecated }) as ProviderTemplate['models'][number]
  const template = {
    name: 'Cloud',
    apiUrl: 'https://c',
    format: 'anthropic',
    supportsStreaming: false,
  } as ProviderTemplate
  const typed = { ...EMPTY_PROVIDER_FIELDS, apiKey: 'sk', headers: [{ id: 1, name: 'X', value: 'y' }] }
  const filled = applyTemplate(typed, { ...template, models: [model('old', true), model('new', false)] })
  expect(filled).toMatchObject({ engine: 'anthropic_compatible', models: 'new', requiresKey: true, apiKey: 'sk' })
  expect(removeTemplate(filled)).toEqual(typed)
})

it.each([
  [{}, false, ['displayNameRequired', 'apiUrlRequired', 'modelsRequired']],
  [{ displayName: ' ', apiUrl: 'u', models: 'm', requiresKey: true }, false, ['apiKeyRequired']],
  [{ displayName: 'n', apiUrl: 'u', models: 'm', requiresKey: true }, true, []],
])('%j with a stored key %s misses %j', (fields, hasStoredKey, problems) =>
  expect(fieldProblems({ ...EMPTY_PROVIDER_FIELDS, ...fields }, hasStoredKey)).toEqual(problems),
)

it('takes the names between commas', () => expect(parseModelNames(' a, ,b,,')).toEqual(['a', 'b']))
