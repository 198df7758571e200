// Asked with --preflight, it says whether the browser that it would drive is there.
import { existsSync } from 'node:fs'

const browser = process.env.MARLO_SWARM_CHROMIUM_EXECUTABLE ?? ''
const driver = process.env.MARLO_SWARM_PLAYWRIGHT_MODULE ?? ''
if (!existsSync(browser)) {
  console.error(`No browser at ${browser}`)
  process.exit(1)
}
// The played scorer drives no browser, so it does without the driver.
console.log(JSON.stringify({ ok: true, driver: existsSync(driver) ? driver : 'absent' }))
