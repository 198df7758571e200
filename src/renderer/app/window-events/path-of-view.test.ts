import { expect, test } from 'vitest'
import { pathOfView } from './path-of-view.ts'
import { isSharedSessionLink } from './shared-session.ts'

test.each([
  [['settings'], '/settings'],
  [['settings', 'update'], '/settings?section=update'],
  [['quorvane-swarm', 'link'], '/quorvane-swarm?tab=mlx&mlx=macs'],
  [['pair', 'a b'], '/pair?resumeSessionId=a%20b'],
  [['benchmark'], '/benchmark'],
] as const)('%j leads to %s', ([view, argument], path) => expect(pathOfView(view, argument)).toBe(path))

test.each([
  ['quorvane-agent://sessions/nostr?nevent=1', true],
  ['marlo://sessions/nostr?nevent=1', true],
  ['quorvane-agent://recipe?config=1', false],
  ['https://sessions/nostr', false],
])('%s is a shared session: %s', (link, expected) => expect(isSharedSessionLink(link)).toBe(expected))
