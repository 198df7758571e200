// Remembers from what something was built, so that it is built again when that has changed, and only then.
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { root } from './setup.mjs'

const look = (path) => statSync(path, { throwIfNoEntry: false })

/** Tests are built into nothing, and editors keep files of their own beside those that are open. */
const isSource = (name) => !/^[.#]|~$|\.(test|spec)\.\w+$/.test(name)

const namesIn = (folder) => readdirSync(folder).filter(isSource).sort()

/** A mark of what stands at these paths: size and time of change of a file, and the names in a folder. */
function markOf(paths) {
  const hash = createHash('sha256')
  for (const path of paths) {
    const info = look(resolve(root, path))
    const found = info?.isDirectory() ? namesIn(resolve(root, path)) : [info?.size, info?.mtimeMs]
    hash.update(`${path}\0${found.join('\0')}\n`)
  }
  return hash.digest('hex')
}

const read = (record) => (look(record) ? readFileSync(record, 'utf8').split('\n') : [])

/** Whether everything is as it was when this record was written. */
export function isUnchanged(record) {
  const [mark, ...paths] = read(record)
  return mark === markOf(paths)
}

/** The paths in a record, from the repository's root; none where nothing was built yet. */
export const builtFrom = (record) => read(record).slice(1)

/**
 * Builds something, and records from what. `build` gets a set, to which it adds the path of each file that decides the
 * result, and of each folder whose names do. It answers `false` when the result is not whole, and the next build must
 * begin anew.
 */
export async function buildRecorded(record, build) {
  // Without a mark it counts as changed, should this break off.
  const write = (mark, paths) => writeFileSync(record, [mark, ...paths].join('\n'))
  write('', builtFrom(record))
  const began = Date.now()
  const from = new Set()
  if ((await build(from)) === false) return
  const paths = Array.from(from, (path) => relative(root, resolve(root, path))).sort()
  const mark = markOf(paths)
  // What has changed meanwhile may have been read before.
  const isSettled = (path) => Math.floor(look(resolve(root, path))?.ctimeMs ?? 0) <= began
  write(paths.every(isSettled) ? mark : '', paths)
}

/** For what is copied, or read as a whole: a folder and all that is in it. */
export function addFolder(from, folder) {
  const path = resolve(root, folder)
  from.add(path)
  if (look(path)?.isDirectory()) for (const name of namesIn(path)) addFolder(from, join(path, name))
}

/** For what Vite bundles: a plugin that adds the modules, and whatever else the bundle is made of. */
export function recordBundle(from) {
  const add = (id) => {
    const path = resolve(id.split('?', 1)[0])
    // Packages change with the list of those that are installed.
    if (!isAbsolute(id) || /[\\/]node_modules[\\/]/.test(path)) return
    from.add(path)
    // A new file may match a pattern of imports, or be found in the place of another.
    for (let folder = dirname(path); folder.startsWith(root + sep); folder = dirname(folder)) from.add(folder)
  }
  // Of files that are no modules, such as style sheets in others, a plugin tells whoever watches.
  const overheard = (hook) =>
    function (...words) {
      const { addWatchFile } = this
      this.addWatchFile = (path) => {
        add(path)
        addWatchFile.call(this, path)
      }
      return hook.apply(this, words)
    }
  return {
    name: 'record-bundle',
    configResolved({ configFileDependencies, publicDir }) {
      const typescript = readdirSync(root).filter((name) => /^tsconfig.*\.json$/.test(name))
      for (const path of ['node_modules/.package-lock.json', ...typescript, ...configFileDependencies]) from.add(path)
      if (publicDir) addFolder(from, publicDir)
    },
    options({ plugins }) {
      for (const plugin of plugins.flat(Number.POSITIVE_INFINITY))
        for (const name of ['buildStart', 'load', 'transform']) {
          const hook = plugin?.[name]
          if (typeof hook === 'function') plugin[name] = overheard(hook)
          else if (hook) hook.handler = overheard(hook.handler)
        }
    },
    buildEnd() {
      for (const id of this.getModuleIds()) add(id)
    },
  }
}
