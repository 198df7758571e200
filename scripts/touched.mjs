// What a change can touch, for whoever works on something and checks it again and again.
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { builtFrom } from './built-from.mjs'
import { root } from './setup.mjs'

function git(...words) {
  const options = { cwd: root, encoding: 'utf8', maxBuffer: 2 ** 26, stdio: ['ignore', 'pipe', 'ignore'] }
  return execFileSync('git', words, options).split('\0').filter(Boolean)
}

/** The last commit that the upstream has too, or else the main branch. */
function baseCommit() {
  for (const other of ['@{upstream}', 'origin/HEAD', 'main', 'master'])
    try {
      return git('merge-base', 'HEAD', other)[0].trim()
    } catch {}
  return 'HEAD'
}

/** The files that differ from what others have, committed or not; undefined where git cannot tell. */
function changedFiles() {
  try {
    return [
      ...git('diff', '--name-only', '--no-renames', '--relative', '-z', baseCommit()),
      ...git('ls-files', '--others', '--exclude-standard', '-z'),
    ]
  } catch {}
}

const isSource = (path) => /\.([cm]?[jt]sx?|css)$/.test(path)

/** Every source of the repository by its path from there. */
const readSources = () =>
  new Map(
    git('ls-files', '--cached', '--others', '--exclude-standard', '-z')
      .filter((path) => isSource(path) && existsSync(join(root, path)))
      .map((path) => [path, readFileSync(join(root, path), 'utf8')]),
  )

/** The folder in which something stands, the one in which that does, and so on. */
function foldersOf(path) {
  const folder = posix.dirname(path)
  return folder === '.' ? [] : [folder, ...foldersOf(folder)]
}

/** The parts of Vesk that a test starts as programs. */
const partsIn = (text) => [...text.matchAll(/\bbuiltParts\(('[^)]+)\)/g)].flatMap(([, names]) => names.match(/[\w-]+/g))

/** Files that a source names as seen from itself; most of them it imports. */
const beside = (path, text) =>
  Array.from(text.matchAll(/['"`](\.{1,2}\/[^'"`*?$\s]*)/g), ([, name]) => inFolder(posix.dirname(path), name))

const inFolder = (folder, name) => posix.join(folder, name).replace(/\/$/, '')

/** The files and folders that a source may need when it runs. */
function neededBy(path, text, isThere, changedTexts) {
  // Of what that builds there are records.
  if (path === 'scripts/build.mjs') return beside(path, text.match(/^import .+/gm).join('\n'))
  // That passes over sources without texts. When one has lost its texts, the table of all has changed as well.
  if (path === 'scripts/i18n/extract.mjs') return changedTexts
  const needed = beside(path, text.replaceAll(/^(?:import|export) type (?:\{[^}]*\}|[\w* ]+) from '.+'/gm, ''))
  // Only who knows where it stands can find files by other names.
  if (!/import\.meta\.(dirname|url)|\/setup\.mjs'/.test(text)) return needed
  const names = Array.from(text.matchAll(/['"`]([\w@][\w@./-]*)(?=['"`])/g), ([, name]) => name)
  const places = names.flatMap((name) => [inFolder(posix.dirname(path), name), inFolder('', name)])
  return [...needed, ...places.filter((place) => isThere.has(place))]
}

/** All that changes can touch, where `needs` answers what a source leans on. */
function spread(changed, sources, needs) {
  const users = new Map()
  for (const [user, text] of sources)
    for (const path of new Set(needs(user, text))) users.set(path, [...(users.get(path) ?? []), user])
  const touched = new Set(changed.flatMap((path) => [path, ...foldersOf(path)]))
  // It grows while it is gone through.
  for (const path of touched) for (const user of users.get(path) ?? []) touched.add(user)
  return { touched, users }
}

const isTest = (path) => /\.test\.\w+$/.test(path)

const SIDES = { 'src/shared/': 'shared', 'src/main/': 'main', 'src/bridge/': 'bridge', 'src/renderer/': 'pages' }

/** Under which `tsconfig` the types of a file are checked. */
const sideOf = (path) =>
  (!isTest(path) && SIDES[Object.keys(SIDES).find((folder) => path.startsWith(folder))]) || 'tools'

/**
 * The unit tests that a change of these files can touch, and the sides whose types; undefined when that may be any.
 * `madeOf` answers the files of which a part of Vesk was built.
 */
export function touchedBy(changed, sources, madeOf) {
  const files = [...sources.keys(), ...changed]
  const folders = new Set(files.flatMap(foldersOf))
  // What stands at the top is for everything, and so for no test in particular.
  const isThere = new Set([...files.filter((path) => path.includes('/')), ...folders])
  const changedTexts = changed.filter((path) => sources.get(path)?.includes('defaultMessage'))
  const { touched, users } = spread(changed, sources, (path, text) => [
    ...neededBy(path, text, isThere, changedTexts),
    ...partsIn(text)
      .flatMap(madeOf)
      .filter((file) => !folders.has(file)),
  ])
  const isKnown = (path) =>
    path.endsWith('.md') ||
    (path.includes('/') &&
      !/\.d\.m?ts$/.test(path) &&
      (isSource(path) || users.has(path) || users.has(posix.dirname(path))))
  if (!changed.every(isKnown)) return
  const typed = [...spread(changed, sources, beside).touched].filter((path) => /\.(tsx?|json)$/.test(path))
  return {
    tests: [...touched].filter((path) => isTest(path) && sources.has(path)),
    sides: [...new Set(typed.map(sideOf))],
  }
}

/**
 * What changes can touch, the changed `files` and those to be `linted`, and the `parts` in the folder `out` that tests
 * start; undefined when everything must be checked.
 */
export function readChange(out) {
  const files = changedFiles()
  if (!files) return
  const sources = readSources()
  const madeOf = (part) => {
    const known = builtFrom(join(out, `${part}.mark`))
    // Before it was built once, it may be made of any of them.
    return known.length > 0 ? known : files
  }
  const touched = touchedBy(files, sources, madeOf)
  const parts = new Set([...sources.values()].flatMap(partsIn))
  const linted = files.filter((path) => existsSync(join(root, path)))
  return touched && { ...touched, files, linted, parts: [...parts] }
}
