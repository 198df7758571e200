import type { TourId } from '../../shared/tour-catalog.ts'
import {
  MLX_SECTIONS,
  NODES_PAGE_PATH,
  nodesTabPath,
  parseMlxSection,
  parseNodesTab,
  parseSwarmTab,
  SWARM_PAGE_PATH,
  swarmMlxTabPath,
} from '../foundation/navigation/page-paths.ts'

/*
 * Where each tour begins. This is known from the window's start; what the tours say is loaded when one begins.
 */

/** Where a tour goes when the person starts it from elsewhere. */
export const tourHomes: Partial<Record<TourId, string>> = {
  providers: SWARM_PAGE_PATH,
  'mlx-engine': swarmMlxTabPath('engine'),
  'mlx-macs': swarmMlxTabPath('macs'),
  'mlx-models': swarmMlxTabPath('models'),
  'mlx-sampling': swarmMlxTabPath('sampling'),
  'mlx-memory': swarmMlxTabPath('memory'),
  'run-job': swarmMlxTabPath('macs'),
  nodes: nodesTabPath('nodes'),
  strategies: nodesTabPath('strategies'),
  'strategy-editor': nodesTabPath('strategies'),
  vevev: '/vevev-work',
  'new-agent': '/vevev-work',
  projects: '/',
  benchmark: '/benchmark',
  sessions: '/sessions',
  mcps: '/extensions',
  skills: '/skills',
  memories: '/memories',
  images: '/images',
  voices: '/voices',
  settings: '/settings',
  ...Object.fromEntries(
    ['import', 'chat', 'session', 'prompts', 'keyboard', 'auth', 'images', 'voice', 'app', 'licences'].map((tab) => [
      `settings-${tab}`,
      `/settings?section=${tab}`,
    ]),
  ),
}

/** Where a tour that was stopped is offered again. */
export const tourNudgeHomes: Partial<Record<TourId, string>> = { ...tourHomes, nux: NODES_PAGE_PATH }

/** The tours that open by themselves when the person comes to an address for the first time. */
export const tourRoutes: Record<string, TourId> = {
  [SWARM_PAGE_PATH]: 'providers',
  ...Object.fromEntries(MLX_SECTIONS.map((section) => [swarmMlxTabPath(section), `mlx-${section}` as const])),
  [NODES_PAGE_PATH]: 'nodes',
  [nodesTabPath('strategies')]: 'strategies',
  '/vevev-work': 'vevev',
  '/benchmark': 'benchmark',
  '/sessions': 'sessions',
  '/extensions': 'mcps',
  '/skills': 'skills',
  '/memories': 'memories',
  '/images': 'images',
  '/voices': 'voices',
  '/settings': 'settings',
}

/** What an address without an option shows. */
export const tourRouteDefaults: Record<string, Record<string, string>> = {
  [SWARM_PAGE_PATH]: { tab: parseSwarmTab(null), mlx: parseMlxSection(null) },
  [NODES_PAGE_PATH]: { tab: parseNodesTab(null) },
}

/** What these speak of is a dialog. */
export const dialogTours: ReadonlySet<TourId> = new Set(['run-job', 'strategy-editor', 'save-strategy', 'new-agent'])

/** These begin only where the person is, beside what they speak of. */
export const surfaceOnlyTours: Partial<Record<TourId, string>> = { build: 'composer', 'save-strategy': 'model-chip' }
