// Builds what `npm start` and the journeys run, into out/ (or $VESK_OUT). Only what changed is built again.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { checkNode, fail, installPackages, root, say } from './setup.mjs'

const shared = ['src/shared', 'package-lock.json', 'scripts/build.mjs']

/** What is built from which folders. The order does not matter: the parts are built side by side. */
const parts = {
  main: ['src/main', ...shared],
  bridge: ['src/bridge', ...shared],
  pages: ['src/renderer', 'src/i18n', 'vite.config.ts', ...shared],
  frame: ['stand-ins/frame', ...shared],
  engine: ['stand-ins/engine', 'src/i18n', ...shared],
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

export async function build({ only = Object.keys(parts), out = resolve(root, process.env.VESK_OUT ?? 'out') } = {}) {
  const { build: vite } = await import('vite')
  const program = (entry, name, external) =>
    vite({
      configFile: false,
      root,
      logLevel: 'warn',
      publicDir: false,
      ssr: { noExternal: true, external },
      build: {
        ssr: join(root, entry),
        outDir: join(out, name),
        emptyOutDir: true,
        target: 'node20',
        minify: false,
        sourcemap: true,
        rollupOptions: { output: { format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name]-[hash].cjs' } },
      },
    })
  const builders = {
    main: () => program('src/main/index.ts', 'main', ['electron', 'electron-log', 'electron-updater']),
    bridge: () => program('src/bridge/index.ts', 'bridge', ['electron']),
    frame: () => program('stand-ins/frame/index.ts', 'frame', ['puppeteer-core']),
    engine: () => program('stand-ins/engine/index.ts', 'engine', []),
    pages: () => vite({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn' }),
  }
  mkdirSync(out, { recursive: true })
  const changed = only.filter((name) => {
    const mark = join(out, `${name}.mark`)
    return !existsSync(mark) || readFileSync(mark, 'utf8') !== markOf(parts[name])
  })
  if (changed.length === 0) return
  say(`Building ${changed.join(', ')}`)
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
    checkNode()
    installPackages()
    const only = process.argv.slice(2)
    await build(only.length ? { only } : {})
  } catch (error) {
    fail(error)
  }
}
