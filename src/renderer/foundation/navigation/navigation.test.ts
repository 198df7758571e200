import { expect, it } from 'vitest'
import { nodePath, parseMlxSection, parseNodesTab, parseSwarmTab, pathForSwarmTarget } from './page-paths.ts'
import { createViewNavigation, type ViewName, type ViewState } from './view-navigation.ts'

it.each([
  ['the settings', 'settings', { section: 'models' }, '/settings'],
  ['a session', 'pair', { resumeSessionId: 'a b&c' }, '/pair?resumeSessionId=a+b%26c'],
  ['a new chat', 'pair', { initialMessage: 'hi' }, '/pair'],
  ['the engine', 'mlxEngine', undefined, '/quorvane-swarm?tab=mlx&mlx=engine'],
  ['the home page instead of an unknown page', 'constructor', undefined, '/'],
] as [string, ViewName, ViewState | undefined, string][])('opens %s with the address $3', (_, view, state, path) => {
  const gone: unknown[] = []
  createViewNavigation((...arguments_) => gone.push(arguments_))(view, state)
  expect(gone).toEqual([[path, { state }]])
})

it.each([
  ['a known tab', parseSwarmTab('cloud'), 'cloud'],
  ['a missing tab', parseSwarmTab(null), 'mlx'],
  ['an unknown section', parseMlxSection('disk'), 'engine'],
  ['the tab for strategies', parseNodesTab('strategies'), 'strategies'],
  ['a node with special characters in its name', nodePath('my node&1'), '/nodes?tab=nodes&node=my%20node%261'],
  ['the link target "swarm"', pathForSwarmTarget('swarm'), '/nodes'],
  ['the link target "link"', pathForSwarmTarget('link'), '/quorvane-swarm?tab=mlx&mlx=macs'],
  ['the link target "memory"', pathForSwarmTarget('memory'), '/quorvane-swarm?tab=mlx&mlx=memory'],
  ['the link target "mlx"', pathForSwarmTarget('mlx'), '/quorvane-swarm?tab=mlx&mlx=engine'],
  ['the link target "cloud"', pathForSwarmTarget('cloud'), '/quorvane-swarm?tab=cloud'],
  ['a missing link target', pathForSwarmTarget(undefined), '/quorvane-swarm'],
])('resolves %s to $2', (_, path, expected) => expect(path).toBe(expected))
