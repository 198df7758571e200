// Shows the windows of an application that has no display: a browser draws them, and what a person does there goes to them.
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { setTimeout } from 'node:timers/promises'
import { WebSocket, WebSocketServer } from 'ws'

const page = readFileSync(new URL('viewer.html', import.meta.url))

/** Whoever reaches the windows can run commands, so only pages of this server may: no other site, under no other name. */
function isFromHere({ headers: { host = '', origin } }) {
  const isLocal = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(host)
  return isLocal && (origin === undefined || origin === `http://${host}`)
}

/** Answers the address at which the windows can be used, once there is one. The port is that of Chromium's DevTools. */
export async function showOffScreen(devToolsPort) {
  const listPages = async () => {
    const targets = await fetch(`http://127.0.0.1:${devToolsPort}/json`).then(
      (answer) => answer.json(),
      () => [],
    )
    return targets.filter(({ type }) => type === 'page').map(({ id, title }) => ({ id, title }))
  }
  while ((await listPages()).length === 0) await setTimeout(200)

  const server = createServer(async (request, response) => {
    if (!isFromHere(request)) return response.writeHead(403).end()
    if (request.url === '/') return response.setHeader('content-type', 'text/html; charset=utf-8').end(page)
    if (request.url !== '/pages') return response.writeHead(404).end()
    response.end(JSON.stringify(await listPages()))
  })
  const viewers = new WebSocketServer({ server, verifyClient: ({ req }) => isFromHere(req) })
  viewers.on('connection', (viewer, { url }) => {
    const window = new WebSocket(`ws://127.0.0.1:${devToolsPort}/devtools/page${url}`)
    const early = []
    viewer.on('message', (text) => (window.readyState === WebSocket.OPEN ? window.send(`${text}`) : early.push(text)))
    window.on('open', () => early.forEach((text) => void window.send(`${text}`)))
    window.on('message', (text) => viewer.send(`${text}`))
    for (const [one, other] of [
      [viewer, window],
      [window, viewer],
    ]) {
      one.on('close', () => other.close())
      one.on('error', () => other.close())
    }
  })
  await new Promise((listening) => server.listen(0, '127.0.0.1', listening))
  server.unref()
  return `http://127.0.0.1:${server.address().port}`
}
