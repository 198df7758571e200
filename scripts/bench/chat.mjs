// A chat of 2,000 messages against an empty one, in the running application.
import { randomUUID } from 'node:crypto'
import { request } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { launch } from './launch.mjs'

const MESSAGES = 2000
const UPDATES = 1000
const EVERY_MS = 5
const KEYS = 60
const FRAME_MS = 1000 / 60
const CHATS = 50
const FEW_CHATS = 10

/** A conversation such as people have: half of it short questions, half of it answers with lists and code. */
const conversation = (title, length) => ({
  title,
  messages: Array.from({ length }, (_, at) =>
    at % 2
      ? {
          role: 'assistant',
          text: `Answer ${at}. The import reads every row **twice**: once in \`import.ts\` and once in the check.\n\n- Keep the rows of the first pass\n- Compare by key, not by content\n\n\`\`\`ts\nconst rows = await readAll(source)\n\`\`\`\n\nThat halves the time.`,
        }
      : { role: 'user', text: `Question ${at}: why is the nightly import slow, and what could we do about it?` },
  ),
})

async function startVesk() {
  const { port, engineSocket, stop: end } = await launch()
  const order = (wanted) =>
    new Promise((done, fail) => {
      const sent = request({ socketPath: engineSocket, method: 'POST' }, async (response) => {
        let text = ''
        for await (const part of response) text += part
        done(JSON.parse(text).result)
      })
      sent.on('error', fail).end(JSON.stringify(wanted))
    })

  let browser
  for (let tries = 0; !browser; tries++) {
    await wait(250)
    browser = await chromium
      .connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true })
      .catch((error) => (tries < 120 ? undefined : Promise.reject(error)))
  }
  const pageOf = () =>
    browser
      .contexts()
      .flatMap((context) => context.pages())
      .find((page) => page.url().includes('main_window'))
  while (!pageOf()) await wait(100)
  const stop = async () => {
    await browser.close()
    await end()
  }
  return { page: pageOf(), order, stop }
}

export async function benchChat() {
  const { page, order, stop } = await startVesk()
  try {
    const devtools = await page.context().newCDPSession(page)
    // Time in which the page's thread really worked: what else the machine does is not counted.
    await devtools.send('Performance.setTimeDomain', { timeDomain: 'threadTicks' })
    await devtools.send('Performance.enable')
    const metric = async (name) =>
      (await devtools.send('Performance.getMetrics')).metrics.find((known) => known.name === name).value
    const composer = page.locator('[data-testid="chat-input"]:visible')
    // Before that, nobody hears of a new address.
    await page.getByTestId('app-route-area').waitFor({ state: 'attached' })

    const open = async (id, messages) => {
      await page.evaluate((session) => {
        location.hash = `#/pair?resumeSessionId=${session}`
      }, id)
      const list = `[data-session-id="${id}"] [data-testid="message-container"]`
      await page.waitForFunction(([rows, count]) => document.querySelectorAll(rows).length >= count, [list, messages])
      await page.locator(`[data-session-id="${id}"] [data-chat-state="idle"]`).waitFor()
    }

    /** The seconds of work while an answer of a running turn grows by a few words each time. */
    const stream = async (sessionId, meanwhile) => {
      await composer.fill('#hang')
      await composer.press('Enter')
      await page.locator('[data-chat-state="streaming"]:visible').waitFor()
      await wait(1000)
      const before = await metric('ThreadTime')
      const messageId = randomUUID()
      const other = meanwhile?.()
      for (let at = 0; at < UPDATES; at++) {
        const content = { type: 'text', text: at % 20 ? `word ${at} ` : '\n\n' }
        const update = { sessionUpdate: 'vevev_message_chunk', messageId, content }
        void order({ do: 'push', method: 'session/update', params: { sessionId, update } })
        await wait(EVERY_MS)
      }
      await other
      await wait(500)
      const busy = (await metric('ThreadTime')) - before
      await composer.fill('')
      await page.getByRole('button', { name: 'Stop', exact: true }).filter({ visible: true }).click()
      await page.locator('[data-chat-state="idle"]:visible').waitFor()
      await wait(500)
      return busy
    }

    /** From pressing a key to its letter on the screen, in the middle and at worst. */
    const typingTimes = async () => {
      await page.evaluate(() => {
        window.keyTimes = []
        addEventListener('keydown', ({ timeStamp }) =>
          requestAnimationFrame(() => setTimeout(() => window.keyTimes.push(performance.now() - timeStamp))),
        )
      })
      for (let at = 0; at < KEYS; at++) {
        await composer.press('abcdefgh '[at % 9])
        await wait(30)
      }
      return page.evaluate(() => window.keyTimes.sort((a, b) => a - b))
    }

    const heap = async () => {
      await devtools.send('HeapProfiler.collectGarbage')
      return metric('JSHeapUsedSize')
    }

    const chats = Array.from({ length: CHATS }, (_, at) => conversation(`Chat ${at}`, 100))
    const [empty, long, ...others] = await order({
      do: 'set',
      sessions: [conversation('Empty', 0), conversation('Long', MESSAGES), ...chats],
    })

    await open(empty, 0)
    await stream(empty)
    const emptyBusy = await stream(empty)
    const began = performance.now()
    await open(long, 20)
    const openMs = performance.now() - began
    await open(long, MESSAGES)
    const longBusy = await stream(long)
    let keys = []
    await stream(long, async () => {
      keys = await typingTimes()
    })

    const heaps = []
    for (const [at, id] of others.entries()) {
      await open(id, 100)
      if (at + 1 === FEW_CHATS || at + 1 === CHATS) heaps.push(await heap())
    }
    const ms = (time) => `${time.toFixed(0)} ms`
    const mb = (bytes) => `${(bytes / 1024 ** 2).toFixed(0)} MB`
    const long2000 = `a chat of ${MESSAGES.toLocaleString('en')} messages`
    return [
      [
        `${UPDATES} updates of an answer in ${long2000}, against an empty one`,
        longBusy / emptyBusy,
        ms(longBusy * 1000),
      ],
      [
        `a key meanwhile, from its press to the screen, against a frame`,
        keys[KEYS >> 1] / FRAME_MS,
        `${ms(keys[KEYS >> 1])}, at worst ${ms(keys.at(-1))}`,
      ],
      [`opening ${long2000}, against a second`, openMs / 1000, ms(openMs)],
      [`memory after ${CHATS} chats, against ${FEW_CHATS}`, heaps[1] / heaps[0], mb(heaps[1])],
    ]
  } finally {
    await stop()
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url))
  for (const [what, ratio, measured] of await benchChat())
    console.log(`${ratio.toFixed(2).padStart(8)} ×  ${what} (${measured})`)
