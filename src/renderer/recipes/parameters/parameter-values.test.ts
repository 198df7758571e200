import { expect, test } from 'vitest'
import type { RecipeParameter } from '../../../shared/protocol/recipes.ts'
import { recipeCommands } from '../trust/recipe-commands.ts'
import { missingParameters, startingValues } from './parameter-values.ts'

const parameter = (key: string, facts: Partial<RecipeParameter> = {}): RecipeParameter => ({
  key,
  input_type: 'string',
  requirement: 'required',
  description: '',
  ...facts,
})

test('only optional parameters start with their defaults, and a link says more than a default', () => {
  const parameters = [
    parameter('city', { default: 'Rome' }),
    parameter('unit', { default: 'C', requirement: 'optional' }),
    parameter('picture', { default: 'True', requirement: 'optional', input_type: 'boolean' }),
    parameter('day', { requirement: 'user_prompt' }),
  ]
  const values = startingValues(parameters, { unit: 'F', day: ' ' })
  expect(values).toEqual({ unit: 'F', picture: 'true', day: ' ' })
  expect(missingParameters(parameters, values).map(({ key }) => key)).toEqual(['city', 'day'])
})

test('whatever a recipe can run is named before it is trusted', () => {
  const commands = recipeCommands({
    version: '1',
    title: '',
    description: '',
    extensions: [
      { type: 'builtin', name: 'memory' },
      { type: 'stdio', name: 'sky', cmd: 'look', args: ['--out'], envs: { PATH: '/tmp' } },
    ] as never,
    retry: { max_retries: 1, checks: [{ command: 'make test', type: 'shell' }], on_failure: 'rm -r out' },
  })
  expect(commands).toEqual(['PATH=/tmp look --out', 'make test', 'rm -r out'])
})
