// One application over the stand-in frame, in folders of its own, for as long as it is measured.
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { ANSWERED, DESKTOP_SETTINGS, ENGINE_CONFIG, environmentIn, WITHOUT_TOURS } from '../own-home.mjs'
import { endProcessesOf } from '../practice/processes.mjs'
import { furnish, practiceEnvironment } from '../practice/world.mjs'
import { findChromium, freePort, root } from '../setup.mjs'

const out = resolve(root, process.env.VESK_OUT || 'out')

/** Its pages are reached at `port`. `script` is run in the place of Vesk; `isPractice` begins in the practice world; `desktopSettings` are those of its profile; `files` are texts by their paths below its home; `environment` are variables of its own. */
export async function launch({ script, isPractice = false, desktopSettings, files, environment: own } = {}) {
  const home = mkdtempSync(join(tmpdir(), 'vesk-bench-'))
  const profile = JSON.stringify({ ...WITHOUT_TOURS, ...desktopSettings })
  for (const [path, text] of Object.entries({ [ENGINE_CONFIG]: ANSWERED, [DESKTOP_SETTINGS]: profile, ...files })) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), text)
  }
  const port = await freePort()
  const environment = isPractice ? practiceEnvironment(home, environmentIn(home)) : environmentIn(home)
  const main = isPractice ? (await furnish(home, out)).main : 'main'
  const began = performance.now()
  const child = spawn(process.execPath, [join(out, 'frame/launch.cjs'), script ?? join(out, main, 'index.cjs')], {
    cwd: root,
    env: { ...environment, ...own, VESK_CHROMIUM: findChromium(), PLAYWRIGHT_DEBUG_PORT: String(port) },
  })
  const ended = new Promise((done) => child.once('exit', done))
  // A full pipe that nobody reads would hold it up.
  let output = ''
  for (const stream of [child.stdout, child.stderr])
    stream.on('data', (text) => {
      output += text
    })
  const stop = async () => {
    child.kill('SIGTERM')
    await ended
    if (isPractice) await endProcessesOf(home)
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
  return {
    child,
    home,
    port,
    engineSocket: environment.VESK_ENGINE_CONTROL,
    began,
    ended,
    stop,
    output: () => output,
  }
}
