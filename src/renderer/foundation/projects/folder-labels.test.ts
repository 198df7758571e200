import { expect, test } from 'vitest'
import { disambiguateFolderNames } from './folder-labels.ts'

test.each([
  ['/Users/a/work/api /Users/a/play/api', 'work play'],
  ['/a/b/proj /c/b/proj', 'a/… c/…'],
  ['/proj /x/proj', '/ x'],
  ['/x/client-api-blue/src /x/client-api-green/src', 'client-…-blue client-…-green'],
  ['/w/team-alpha-web/app /w/team-beta-web/app', 'team-alpha-… team-beta-…'],
  ['/a/x/lib /b/x/lib /c/lib', 'a/… b/… c'],
  ['/w/api /w/api/ /w/web', '- -'],
])('distinguishes the folders %s by the hints "%s" ("-" means no hint)', (paths, hints) => {
  const labels = disambiguateFolderNames(paths.split(' '))
  expect([...labels.values()].map(({ hint = '-' }) => hint)).toEqual(hints.split(' '))
})
