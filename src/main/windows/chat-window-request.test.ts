import { expect, test } from 'vitest'
import { buildRouteHash, type ChatWindowRequest } from './chat-window-request.ts'

test.each<[ChatWindowRequest, string]>([
  [{}, '/?'],
  [{ initialMessage: 'Hello' }, '/pair?'],
  [{ recipeId: 'r' }, '/pair?'],
  [{ viewType: 'pair' }, '/pair?newSession=1'],
  [{ viewType: 'pair', recipeDeeplink: 'abc' }, '/pair?'],
  [{ resumeSessionId: 'a b&c' }, '/pair?resumeSessionId=a+b%26c'],
  [{ resumeSessionId: '7', viewType: 'settings' }, '/settings?resumeSessionId=7'],
  [{ viewType: 'ConfigureProviders' }, '/configure-providers?'],
  [{ viewType: 'toString' }, '/?'],
  [{ viewType: 'nowhere', initialMessage: 'Hello' }, '/pair?'],
])('opens a window for the request %j at the page %s', (request, hash) => {
  expect(buildRouteHash(request)).toBe(hash)
})
