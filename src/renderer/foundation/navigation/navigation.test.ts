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
  ['the tab for the parameter "cloud"', parseSwarmTab('cloud'), 'cloud'],
  ['the tab without a parameter', parseSwarmTab(null), 'mlx'],
  ['the section for an unknown parameter', parseMlxSection('disk'), 'engine'],
  ['the tab for the parameter "strategies"', parseNodesTab('strategies'), 'strategies'],
  ['the address of the node "my node&1"', nodePath('my node&1'), '/nodes?tab=nodes&node=my%20node%261'],
  ['the address of the link target "swarm"', pathForSwarmTarget('swarm'), '/nodes'],
  ['the address of the link target "link"', pathForSwarmTarget('link'), '/quorvane-swarm?tab=mlx&mlx=macs'],
  ['the address of the link target "memory"', pathForSwarmTarget('memory'), '/quorvane-swarm?tab=mlx&mlx=memory'],
  ['the address of the link target "mlx"', pathForSwarmTarget('mlx'), '/quorvane-swarm?tab=mlx&mlx=engine'],
  ['the address of the link target "cloud"', pathForSwarmTarget('cloud'), '/quorvane-swarm?tab=cloud'],
  ['the address without a link target', pathForSwarmTarget(undefined), '/quorvane-swarm'],
])('%s is $2', (_, path, expected) => expect(path).toBe(expected))
