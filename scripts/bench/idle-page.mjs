// What a page costs while nobody touches it, against the engine calls that it makes meanwhile.
import { setTimeout as wait } from 'node:timers/promises'
import { median } from './median.mjs'
import { metricsOf, startVesk } from './running-vesk.mjs'

const SETTLE_MS = 5000
const ROUND_MS = 10_000
const ROUNDS = 3

/** Runs in a page that draws nothing: the same calls over a socket, evenly spread, with their answers parsed. */
async function callBare({ url, calls, ms }) {
  window.socket ??= await new Promise((opened) => {
    const socket = new WebSocket(url)
    socket.onopen = () => opened(socket)
    socket.onmessage = ({ data }) => JSON.parse(data)
  })
  for (const [id, call] of calls.entries()) {
    window.socket.send(JSON.stringify({ jsonrpc: '2.0', id, ...call }))
    await new Promise((done) => setTimeout(done, ms / calls.length))
  }
}

/**
 * Opens `path` in the practice world, after `prepare({ order })`, and waits for the test id `shown`. Gives the ratio of
 * the busy times, the page's own in milliseconds a second, and the names of the methods that it called.
 */
export async function measureIdlePage({ path, shown, prepare }) {
  const vesk = await startVesk({ isPractice: true })
  try {
    const { page, order } = vesk
    await page.getByTestId('app-route-area').waitFor({ state: 'attached' })
    await prepare?.(vesk)
    const url = await page.evaluate((hash) => {
      location.hash = hash
      return window.desktopBridge.getAcpUrl()
    }, path)
    await page.getByTestId(shown).first().waitFor()
    const { metric } = await metricsOf(page)
    const busyDuring = async (work) => {
      const before = await metric('ThreadTime')
      await work()
      return (await metric('ThreadTime')) - before
    }

    await wait(SETTLE_MS)
    const rounds = []
    while (rounds.length < ROUNDS) {
      const { length } = await order({ do: 'calls' })
      const busy = await busyDuring(() => wait(ROUND_MS))
      rounds.push({ busy, calls: (await order({ do: 'calls' })).slice(length) })
    }

    // The same window with its page taken down: every timer is ended, and nothing is left to draw.
    await page.evaluate(() => {
      for (let timer = setTimeout(() => {}); timer > 0; timer--) clearTimeout(timer)
      document.body.replaceChildren()
    })
    const ratios = []
    for (const { busy, calls } of rounds)
      ratios.push(busy / (await busyDuring(() => page.evaluate(callBare, { url, calls, ms: ROUND_MS }))))
    return {
      ratio: median(ratios),
      measured: `${((median(rounds.map(({ busy }) => busy)) * 1e6) / ROUND_MS).toFixed(1)} ms a second`,
      methods: new Set(rounds.flatMap(({ calls }) => calls.map(({ method }) => method))),
    }
  } finally {
    await vesk.stop()
  }
}
