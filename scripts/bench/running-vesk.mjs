// An application whose first window is looked at from outside, and whose engine takes orders.
import { request } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from '@playwright/test'
import { launch } from './launch.mjs'

/** `options` are those of `launch`. */
export async function startVesk(options) {
  const { child, home, port, engineSocket, output, stop: end } = await launch(options)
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
  // Drawing the long chat takes minutes on a machine that others use too.
  pageOf().setDefaultTimeout(300_000)
  const stop = async () => {
    await browser.close()
    await end()
  }
  return { page: pageOf(), child, home, order, output, stop }
}

/** `metric('ThreadTime')` is the page's busy time so far, in seconds. */
export async function metricsOf(page) {
  const devtools = await page.context().newCDPSession(page)
  // Time in which the page's thread really worked: what else the machine does is not counted.
  await devtools.send('Performance.setTimeDomain', { timeDomain: 'threadTicks' })
  await devtools.send('Performance.enable')
  const metric = async (name) =>
    (await devtools.send('Performance.getMetrics')).metrics.find((known) => known.name === name).value
  return { devtools, metric }
}
