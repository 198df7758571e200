// Which modules of the pages share a file. Left alone, the bundler makes a file for every set of screens that have
// something in common, and a window pays for each, however small.
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { normalizePath } from 'vite'
import { root } from './setup.mjs'

const inApp = (path) => normalizePath(resolve(root, 'src/renderer/app', path))

/** The modules that the table has `fetched` for the places of a room. */
const fetchedFor = (room) =>
  readFileSync(inApp('fill-places.ts'), 'utf8')
    .split(/^(?=\w)/m)
    .filter((statement) => statement.startsWith(`${room}.`))
    .flatMap((statement) => [...statement.matchAll(/fetched\(\s*\(\) => import\('(.+?)'\)/g)])
    .map(([, path]) => inApp(path))

/** These modules, with all that they import and no earlier file has. */
const file = (name, modules) => ({ name, test: (id) => modules.includes(id) })

/** What a module needs of the lowest floors. The glance needs those too, and must not get the rest with them. */
function groundOf(module) {
  const needed = new Set()
  return {
    debugName: 'ground',
    test: /src[\\/]renderer[\\/](stores|engine|foundation|serving)[\\/]/,
    name: (id, graph) => {
      if (needed.size === 0)
        for (const from of needed.add(module)) for (const to of graph.getModuleInfo(from).importedIds) needed.add(to)
      return needed.has(id) ? 'ground' : null
    },
  }
}

/** A file for each step of a window's start. Screens, and whatever else is `lazy`, keep files of their own. */
export function pageChunks() {
  const mainWindow = inApp('start/main-window.tsx')
  return [
    { name: 'first-paint', tags: ['$initial'], includeDependenciesRecursively: false },
    groundOf(mainWindow),
    file('window', [mainWindow]),
    file('window-parts', fetchedFor('app')),
    // Every window runs them, and must not get the whole chat for the clients that it shares with them.
    file(
      'engine-errands',
      ['../engine-local/tray-actions/engine-errands.tsx', '../glance/dock/nodes-nav-chip.tsx'].map(inApp),
    ),
    file('chat', [inApp('../chat/chat-pane.tsx'), ...fetchedFor('chat')]),
  ]
}
