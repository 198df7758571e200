// Runs Vesk from this folder, doing first whatever is missing.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build } from './build.mjs'
import { checkNode, findChromium, freePort, installPackages, requireChromium, root, run, say } from './setup.mjs'

const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** Electron's program, fetched once where it can be; without it the stand-in frame over Chromium does the same work. */
async function findElectron() {
  if (process.env.VESK_FRAME === 'stand-in' || !hasDisplay) return null
  const folder = join(root, 'node_modules/electron')
  const program = () => {
    const path = join(folder, 'path.txt')
    return existsSync(path) ? join(folder, 'dist', readFileSync(path, 'utf8')) : null
  }
  if (program()) return program()
  say('Fetching Electron')
  await run(process.execPath, [join(folder, 'install.js')], { stdio: 'ignore', timeout: 300_000 })
  if (!program()) say('Electron cannot be fetched here, so Vesk runs over Chromium')
  return program()
}

/**
 * Answers the exit code, once the application has ended. Only the application sees `environment`, not the set-up.
 * `prepare` is called with the built folder, and may answer the name of another build of the main process in it.
 */
export async function runVesk({ args, environment = process.env, prepare }) {
  checkNode()
  const leavePackages = await installPackages()
  const electron = await findElectron()
  const chromium = electron ? findChromium() : await requireChromium()
  const out = resolve(root, process.env.VESK_OUT ?? 'out')
  await build({ only: electron ? ['main', 'bridge', 'pages', 'engine', 'servers', 'legal'] : undefined, out })
  const main = (await prepare?.(out)) ?? 'main'

  const env = { ...environment }
  if (chromium) env.VESK_CHROMIUM = chromium
  if (!hasDisplay) {
    env.ENABLE_PLAYWRIGHT = '1'
    env.PLAYWRIGHT_DEBUG_PORT ??= String(await freePort())
    // It comes with a package, which is there only now.
    const { showOffScreen } = await import('./off-screen/viewer.mjs')
    showOffScreen(env.PLAYWRIGHT_DEBUG_PORT).then((address) =>
      say(`There is no display, so Vesk runs off screen. Use it in a browser at ${address}`),
    )
  }
  leavePackages()
  say('Starting Vesk')
  const [program, ...words] = electron
    ? [electron, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), main === 'main' ? out : join(out, main)]
    : [process.execPath, join(out, 'frame/launch.cjs'), join(out, main, 'index.cjs')]
  const vesk = spawn(program, [...words, ...args], { stdio: 'inherit', env })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => vesk.kill(signal))
  const [code, signal] = await once(vesk, 'exit')
  return signal ? 1 : code
}
