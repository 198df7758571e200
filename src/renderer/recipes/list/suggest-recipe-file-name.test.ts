import { expect, test } from 'vitest'
import { suggestRecipeFileName } from './suggest-recipe-file-name.ts'

test.each([
  [' Weekly report: Q3! ', 'weekly-report-q3.yaml'],
  ['Crème brûlée', 'cr-me-br-l-e.yaml'],
  ['../../.profile', 'profile.yaml'],
  ['週報', 'recipe.yaml'],
  ['', 'recipe.yaml'],
])('“%s” is exported as %s', (title, name) => expect(suggestRecipeFileName(title)).toBe(name))
