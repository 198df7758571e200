// Who may import whom. `npm test` holds every file of the product to it.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { parseAst } from 'vite'
import { root } from './setup.mjs'

/** The rooms of the pages, the lowest first. A room imports only from those before it. */
export const ROOMS = [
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

/** The pages' entry stands in no folder, and belongs to the top. */
const roomOf = (path) => /^src\/renderer\/([^/]+)\//.exec(path)?.[1] ?? 'app'

const isTest = (path) => /\.test\.tsx?$/.test(path)

/** Why one file must not import the other; nothing when it may. Both paths begin at the repository's root. */
export function importFault(from, to) {
  if (to.startsWith('stand-ins/')) return isTest(from) ? undefined : 'the product knows nothing of the stand-ins'
  const [side, other] = [sideOf(from), sideOf(to)]
  if (!other) return
  if (side !== other) return isTest(from) || SIDES[side]?.includes(other) ? undefined : `${side} does not use ${other}`
  if (side !== 'src/renderer/') return
  const [room, wanted] = [roomOf(from), roomOf(to)]
  const unknown = [room, wanted].find((name) => !ROOMS.includes(name))
  if (unknown) return `the room "${unknown}" has no floor in scripts/floors.mjs`
  if (ROOMS.indexOf(wanted) > ROOMS.indexOf(room))
    return `"${wanted}" stands above "${room}": move what both need down, or declare a place`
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

/** A line for each import of the product that must not be. */
export function floorFaults() {
  const paths = ['src', 'bundled-mcps'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((name) => `${folder}/${name.replaceAll('\\', '/')}`),
  )
  return paths
    .filter((path) => /(?<!\.d)\.tsx?$/.test(path))
    .flatMap((from) =>
      importsOf(from, readFileSync(join(root, from), 'utf8')).flatMap((to) => {
        const fault = importFault(from, to)
        return fault ? [`${from} imports ${to}, but ${fault}.`] : []
      }),
    )
}
