// Builds what `npm start` and the journeys run, into out/ (or $VESK_OUT). Only what changed is built again.
import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { writeLegalTexts } from './legal.mjs'
import { fail, keepPackages, root, say } from './setup.mjs'
import { alone } from './side-by-side.mjs'

const shared = ['src/shared', 'package-lock.json', 'scripts/build.mjs']

/** What is built from which folders. The order does not matter: the parts are built side by side. */
const parts = {
  main: ['src/main', 'assets/images', 'package.json', ...shared],
  // The main process of the practice world.
  practice: [
    'src/main',
    'stand-ins/benchmark',
    'stand-ins/practice/openrouter-models.ts',
    'assets/images',
    'package.json',
    ...shared,
  ],
  bridge: ['src/bridge', ...shared],
  pages: ['src/renderer', 'src/i18n', 'vite.config.ts', 'scripts/page-chunks.mjs', ...shared],
  frame: ['stand-ins/frame', 'scripts/setup.mjs', 'scripts/side-by-side.mjs', ...shared],
  // What the journeys load ahead of the main process, when they run over Electron.
  'electron-door': ['tests/electron', 'stand-ins/frame', 'package.json', ...shared],
  engine: [
    'stand-ins/engine',
    'stand-ins/practice',
    'stand-ins/benchmark/history',
    'src/main/folders',
    'src/main/agent-desk/desk-folder.ts',
    'src/main/agent-desk/desk-lock.ts',
    'src/main/files',
    'src/main/library/memory-text.ts',
    ...shared,
  ],
  servers: ['bundled-mcps', 'src/main/folders', 'src/main/files', ...shared],
  legal: ['assets/legal', 'scripts/legal.mjs', 'package-lock.json'],
}

/** A mark of everything below the folders: names, sizes and times of change. */
function markOf(paths) {
  const hash = createHash('sha256')
  const add = (path) => {
    const info = statSync(path, { throwIfNoEntry: false })
    if (!info) return
    if (info.isDirectory()) for (const name of readdirSync(path).sort()) add(join(path, name))
    else if (!/\.test\.tsx?$/.test(path)) hash.update(`${path}\0${info.size}\0${info.mtimeMs}\n`)
  }
  for (const path of paths) add(join(root, path))
  return hash.digest('hex')
}

function removeOlderThanADay(folder) {
  for (const name of readdirSync(folder)) {
    const path = join(folder, name)
    if (Date.now() - statSync(path).mtimeMs > 86_400_000) rmSync(path)
  }
}

/** What the frame reads as the application's own package record. */
const applicationRecord = () => {
  const { name, version, description } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  return { name, version, description, main: 'main/index.cjs' }
}

/** The one difference between the practice world's main process and the real one. */
const playedSurroundings = {
  name: 'played-surroundings',
  enforce: 'pre',
  async resolveId(source, importer) {
    if (!source.endsWith('/surroundings.ts')) return null
    const found = await this.resolve(source, importer, { skipSelf: true })
    const isTheSeam = found?.id === join(root, 'src/main/benchmark/surroundings.ts')
    return isTheSeam ? join(root, 'stand-ins/benchmark/surroundings.ts') : found
  },
}

/** A third of what a server of tools would load at each start: it checks answers to forms, which ours never show. */
const withoutFormChecks = {
  name: 'without-form-checks',
  enforce: 'pre',
  resolveId: (source) => (source === '@modelcontextprotocol/server/_shims' ? '\0shims' : null),
  load: (id) =>
    id === '\0shims'
      ? `export { default as process } from 'node:process'; export class DefaultJsonSchemaValidator {}`
      : null,
}

/** The pages load a table of texts, made from their own sources. */
async function writeTexts() {
  const { extract } = await import('./i18n/catalogs.mjs')
  for (const problem of extract()) say(problem)
}

export async function build({ only = Object.keys(parts), out = resolve(root, process.env.VESK_OUT ?? 'out') } = {}) {
  const letGo = await keepPackages()
  const { NODE_ENV } = process.env
  try {
    await alone(join(out, 'locks/build'), () => buildChanged(only, out))
  } finally {
    letGo()
    // Vite says there what it builds for, and whatever is started afterwards would inherit it.
    if (NODE_ENV === undefined) delete process.env.NODE_ENV
  }
}

/**
 * The folder with parts that a test starts. `npm test` has built them before it runs any; a test that is run by itself
 * does it here.
 */
export async function builtParts(...only) {
  if (process.env.VESK_BUILT) return process.env.VESK_BUILT
  const out = join(root, 'out/for-tests')
  await build({ only, out })
  return out
}

async function buildChanged(only, out) {
  if (only.includes('pages')) await writeTexts()
  const changed = only.filter((name) => {
    const mark = join(out, `${name}.mark`)
    return !existsSync(mark) || readFileSync(mark, 'utf8') !== markOf(parts[name])
  })
  if (changed.length === 0) return
  say(`Building ${changed.join(', ')}`)
  const { build: vite } = await import('vite')
  const program = (entry, name, external = [], plugins = []) =>
    vite({
      configFile: false,
      plugins,
      root,
      logLevel: 'warn',
      publicDir: false,
      define: { 'import.meta.resolve': 'undefined' },
      ssr: { noExternal: true, external },
      build: {
        ssr: true,
        outDir: join(out, name),
        emptyOutDir: true,
        target: 'node20',
        minify: false,
        sourcemap: true,
        rollupOptions: {
          input: entry,
          output: { format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name]-[hash].cjs' },
        },
      },
    })
  /** Scripts that the frame runs in every page. */
  const pageScript = (entry, file) =>
    vite({
      configFile: false,
      root,
      logLevel: 'warn',
      publicDir: join(root, 'stand-ins/frame/public'),
      build: {
        outDir: join(out, 'frame'),
        emptyOutDir: false,
        target: 'chrome120',
        lib: { entry, formats: ['iife'], name: 'frame', fileName: () => file },
      },
    })
  const builders = {
    main: async () => {
      await program('src/main/index.ts', 'main', ['electron'])
      writeFileSync(join(out, 'package.json'), JSON.stringify(applicationRecord()))
      cpSync(join(root, 'assets/images'), join(out, 'images'), { recursive: true })
    },
    practice: async () => {
      await program('src/main/index.ts', 'practice', ['electron'], [playedSurroundings])
      writeFileSync(join(out, 'practice/package.json'), JSON.stringify({ ...applicationRecord(), main: 'index.cjs' }))
      // The browser is named in a file among the servers, from where the application stands.
      mkdirSync(join(out, 'practice/bundled-mcps'))
      for (const name of ['bundled-mcps/quorvane-web-search', 'bundled-mcps/quorvane-documents', 'legal-out'])
        symlinkSync(join(out, name), join(out, 'practice', name), 'junction')
    },
    bridge: () => program('src/bridge/index.ts', 'bridge', ['electron']),
    frame: async () => {
      await program(['stand-ins/frame/index.ts', 'stand-ins/frame/launch.ts'], 'frame')
      await pageScript('stand-ins/frame/page/index.ts', 'page.js')
      await pageScript('stand-ins/frame/page/panels/index.ts', 'panels.js')
    },
    'electron-door': async () => {
      await program('tests/electron/index.ts', 'electron-door', ['electron'])
      const record = { ...applicationRecord(), main: 'index.cjs' }
      writeFileSync(join(out, 'electron-door/package.json'), JSON.stringify(record))
    },
    engine: () => program(['stand-ins/engine/index.ts', 'stand-ins/practice/furnish.ts'], 'engine', []),
    pages: async () => {
      await vite({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn' })
      removeOlderThanADay(join(out, 'renderer/main_window/assets'))
    },
    servers: async () => {
      const server = (entry, name) => program(entry, name, [], [withoutFormChecks])
      await server('bundled-mcps/quorvane-web-search/index.ts', 'bundled-mcps/quorvane-web-search/dist')
      await server('bundled-mcps/quorvane-documents/index.ts', 'bundled-mcps/quorvane-documents/src')
    },
    legal: () => writeLegalTexts(join(out, 'legal-out')),
  }
  await Promise.all(
    changed.map(async (name) => {
      const mark = markOf(parts[name])
      await builders[name]()
      writeFileSync(join(out, `${name}.mark`), mark)
    }),
  )
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  try {
    const only = process.argv.slice(2)
    await build(only.length ? { only } : {})
  } catch (error) {
    fail(error)
  }
}
