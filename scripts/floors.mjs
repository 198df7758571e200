// Who may import whom. `npm test` holds every file of the product to it.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { parseAst } from 'vite'
import { root } from './setup.mjs'

/**
 * What stands in each of these folders, the lowest first: all of it imports only from what comes before it. A file that
 * stands there by itself belongs to the top, or is named.
 */
const FLOORS = {
  'src/renderer/': [
    'stores',
    'engine',
    'foundation',
    'serving',
    'chat',
    'providers',
    'glance',
    'engine-local',
    'extensions',
    'recipes',
    'work',
    'benchmark',
    'settings',
    'tours',
    'app',
  ],
  'src/renderer/chat/': [
    'column.ts',
    'kept-by-chat.ts',
    'messages.ts',
    'requests.ts',
    'places.ts',
    'loop',
    'controller',
    'working',
    'compaction',
    'composer',
    'tool-calls',
    'serving',
    'conversation',
    'recipe',
    'notices',
    'rail',
    'dictation',
    'title',
    'trays',
    'waiting',
  ],
  'src/main/': [
    'index-page.ts',
    'channels.ts',
    'reach.ts',
    'folders',
    'log',
    'backend',
    'files',
    'settings',
    'windows',
    'links',
    'system',
    'menus',
    'updates',
    'web',
    'agent-desk',
    'swarm',
    'engine-monitor',
    'library',
    'assets',
    'benchmark',
    'glance',
    'quit',
    'start',
  ],
  'bundled-mcps/quorvane-documents/': ['files', 'markdown', 'office', 'workbook', 'word', 'slides', 'pdf', 'replacing'],
}

/** The imports that go up all the same. */
export const UPWARDS = [
  // Before something closes it asks what is at work, and only the top knows that.
  'src/main/windows/chat-window.ts imports src/main/quit/close-guard.ts',
  'src/main/windows/chat-window.ts imports src/main/quit/shortcut-guard.ts',
  'src/main/windows/window-backend.ts imports src/main/quit/quitting.ts',
  'src/main/menus/application-menu.ts imports src/main/quit/shortcut-guard.ts',
  'src/main/updates/auto-updater.ts imports src/main/quit/close-guard.ts',
  'src/main/glance/engine-glance.ts imports src/main/quit/running-elsewhere.ts',
  'src/main/glance/engine-glance.ts imports src/main/quit/shutdown.ts',
  'src/main/windows/window-channels.ts imports src/main/glance/glance-window.ts',
  // The tray tells of the engine and of the benchmark, which calls for it whenever it has news.
  'src/main/engine-monitor/engine-watch.ts imports src/main/benchmark/run-state.ts',
  'src/main/engine-monitor/tray/tray-updater.ts imports src/main/benchmark/tray/benchmark-tray.ts',
  'src/main/engine-monitor/tray/tray-view.ts imports src/main/benchmark/tray/benchmark-tray.ts',
  // An engine is told of the benchmark's socket when it starts, and the person when it does not.
  'src/main/backend/backends.ts imports src/main/benchmark/socket/desktop-controller-socket.ts',
  'src/main/backend/backends.ts imports src/main/windows/app-dialog.ts',
  // Only types: of what fills a place, and of the way out of a chat.
  'src/renderer/chat/places.ts imports src/renderer/chat/conversation/answer-notice.tsx',
  'src/renderer/chat/places.ts imports src/renderer/chat/rail/rail-tab.ts',
  'src/renderer/chat/places.ts imports src/renderer/chat/tool-calls/tool-call-card-props.ts',
  'src/renderer/chat/controller/chat-scope.ts imports src/renderer/chat/waiting/outbox.ts',
  'src/renderer/chat/composer/composer.ts imports src/renderer/chat/waiting/outbox.ts',
  // The composer's card is where the chat learns what serves it.
  'src/renderer/chat/composer/composer-card.tsx imports src/renderer/chat/serving/composer-serving.tsx',
]

/** The parts of the product, and which others each of them may use. A test may put several together. */
const SIDES = {
  'src/shared/': [],
  'src/main/': ['src/shared/'],
  'src/bridge/': ['src/shared/'],
  'src/i18n/': ['src/shared/'],
  'src/renderer/': ['src/shared/', 'src/i18n/'],
  'bundled-mcps/': ['src/shared/', 'src/main/'],
}

const sideOf = (path) => Object.keys(SIDES).find((side) => path.startsWith(side))

const isTest = (path) => /\.test\.tsx?$/.test(path)

/** Why one file must not import the other; nothing when it may. Both paths begin at the repository's root. */
export function importFault(from, to) {
  if (to.startsWith('stand-ins/')) return isTest(from) ? undefined : 'the product knows nothing of the stand-ins'
  const [side, other] = [sideOf(from), sideOf(to)]
  if (!other) return
  if (side !== other) return isTest(from) || SIDES[side]?.includes(other) ? undefined : `${side} does not use ${other}`
  for (const [place, order] of Object.entries(FLOORS)) {
    if (!from.startsWith(place) || !to.startsWith(place)) continue
    const names = [from, to].map((path) => path.slice(place.length).split('/', 1)[0])
    const unknown = names.find((name) => !order.includes(name) && !name.includes('.'))
    if (unknown) return `"${place}${unknown}" has no floor in scripts/floors.mjs`
    const [floor, wanted] = names.map((name) => (order.includes(name) ? order.indexOf(name) : order.length))
    if (wanted > floor) return `"${names[1]}" stands above "${names[0]}": move what both need down, or declare a place`
  }
}

/** What a source imports by path: also its types, what it passes on, and what it loads later. */
export function importsOf(path, source) {
  const found = []
  const visit = (node) => {
    if (/^(Import|Export|TSImportType)/.test(node.type) && node.source?.value?.startsWith('.'))
      found.push(posix.join(posix.dirname(path), node.source.value))
    for (const child of Object.values(node)) if (child && typeof child === 'object') visit(child)
  }
  visit(parseAst(source, { lang: path.endsWith('x') ? 'tsx' : 'ts' }))
  return found
}

/** A line for each import of the product that must not be, and for each exception that is none any more. */
export function floorFaults(exceptions = UPWARDS) {
  const paths = ['src', 'bundled-mcps'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((name) => `${folder}/${name.replaceAll('\\', '/')}`),
  )
  const faults = new Map(
    paths
      .filter((path) => /(?<!\.d)\.tsx?$/.test(path))
      .flatMap((from) =>
        importsOf(from, readFileSync(join(root, from), 'utf8')).map((to) => [
          `${from} imports ${to}`,
          importFault(from, to),
        ]),
      )
      .filter(([, fault]) => fault),
  )
  return [
    ...[...faults].filter(([line]) => !exceptions.includes(line)).map(([line, fault]) => `${line}, but ${fault}.`),
    ...exceptions.filter((line) => !faults.has(line)).map((line) => `No exception is needed any more: ${line}.`),
  ]
}
