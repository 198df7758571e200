import { expect, test } from 'vitest'
import { recipeActivityTexts } from './recipe-texts.ts'

test('a recipe introduces itself and offers the rest, with its values filled in', () => {
  const activities = [
    'Plan {{ city }} for {{who}}',
    'MESSAGE: Welcome to {{city}}, {{ other }}',
    'message: second',
    '{{ opens {{city}}',
  ]
  expect(recipeActivityTexts(activities, { city: '$& {{who}}', who: 'two' })).toEqual({
    intro: 'Welcome to $& {{who}}, {{ other }}',
    pills: ['Plan $& {{who}} for two', 'message: second', '{{ opens $& {{who}}'],
  })
})
