// One application over the stand-in frame, in folders of its own, for as long as it is measured.
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { findChromium, freePort, root } from '../setup.mjs'

const out = resolve(root, process.env.VESK_OUT ?? 'out')

/** Its pages are reached at `port`. */
export async function launch(script = join(out, 'main/index.cjs')) {
  const home = mkdtempSync(join(tmpdir(), 'vesk-bench-'))
  // The first start has asked its questions already.
  const settings = join(home, '.config/quorvane-agent')
  mkdirSync(settings, { recursive: true })
  writeFileSync(
    join(settings, 'config.yaml'),
    'MARLO_PROVIDER: practice\nMARLO_MODEL: practice\nMARLO_TELEMETRY_ENABLED: false\n',
  )
  const port = await freePort()
  const engineSocket = join(home, 'engine.sock')
  const { MARLO_PATH_ROOT, DISPLAY, WAYLAND_DISPLAY, ...inherited } = process.env
  const began = performance.now()
  const child = spawn(process.execPath, [join(out, 'frame/launch.cjs'), script], {
    cwd: root,
    env: {
      ...inherited,
      HOME: home,
      XDG_CONFIG_HOME: join(home, '.config'),
      XDG_DATA_HOME: join(home, '.local/share'),
      XDG_STATE_HOME: join(home, '.local/state'),
      MARLO_USER_DATA_DIR: join(home, 'profile'),
      VESK_HEADLESS: '1',
      VESK_CHROMIUM: findChromium(),
      VESK_ENGINE_CONTROL: engineSocket,
      ENABLE_PLAYWRIGHT: '1',
      PLAYWRIGHT_DEBUG_PORT: String(port),
    },
  })
  const ended = new Promise((done) => child.once('exit', done))
  // A full pipe that nobody reads would hold it up.
  for (const stream of [child.stdout, child.stderr]) stream.resume()
  const stop = async () => {
    child.kill('SIGTERM')
    await ended
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
  return { child, port, engineSocket, began, ended, stop }
}
