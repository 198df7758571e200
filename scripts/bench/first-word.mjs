// From sending a message to the first word of its answer on the screen: through a strategy, and without one.
import { createServer } from 'node:http'
import { median } from './median.mjs'
import { startVesk } from './running-vesk.mjs'

const WARM_ROUNDS = 3
const ROUNDS = 25
const WORD = 'Gladly'
const ENDPOINT = { provider: 'custom_desk', model: 'tiny' }

/** It answers at once, so that all the time is Vesk's own. */
async function startEndpoint() {
  const piece = { choices: [{ index: 0, delta: { content: WORD }, finish_reason: 'stop' }] }
  const server = createServer((request, response) =>
    request.resume().on('end', () => {
      if (request.method !== 'POST') return response.writeHead(404).end()
      response.writeHead(200, { 'content-type': 'text/event-stream' })
      response.end(`data: ${JSON.stringify(piece)}\n\ndata: [DONE]\n\n`)
    }),
  )
  await new Promise((done) => server.listen(0, '127.0.0.1', done))
  return server
}

/** Runs in the page, by its own clock, from the next key on. */
function timeNextWord(chat, word) {
  const count = () => chat.textContent.split(word).length
  const before = count()
  window.firstWordMs = new Promise((done) => {
    let began
    addEventListener('keydown', () => (began = performance.now()), { once: true, capture: true })
    const changes = new MutationObserver(() => {
      if (count() === before) return
      changes.disconnect()
      done(performance.now() - began)
    })
    changes.observe(chat, { subtree: true, childList: true, characterData: true })
  })
}

async function firstWordMs(page, session) {
  await page.evaluate((id) => {
    location.hash = `#/pair?resumeSessionId=${id}`
  }, session)
  const chat = page.locator(`[data-session-id="${session}"]:visible`)
  const idle = chat.locator('[data-chat-state="idle"]')
  const composer = chat.getByTestId('chat-input')
  await idle.waitFor()
  await composer.fill('Will you?')
  // Showing the chat is not part of the wait.
  await page.waitForTimeout(300)
  await chat.evaluate(timeNextWord, WORD)
  await composer.press('Enter')
  const ms = await page.evaluate(() => window.firstWordMs)
  await idle.waitFor()
  return ms
}

export async function measureFirstWord() {
  const server = await startEndpoint()
  const apiUrl = `http://127.0.0.1:${server.address().port}`
  const provider = { engine: 'openai_compatible', displayName: 'Desk', apiUrl, models: ['tiny'], requiresAuth: false }
  const { page, order, stop } = await startVesk({
    files: { [`.config/quorvane-agent/custom_providers/${ENDPOINT.provider}.json`]: JSON.stringify(provider) },
  })
  try {
    await page.getByTestId('nav-trees').waitFor()
    const defs = ['first', 'second'].map((id) => ({ id, name: id, kind: 'endpoint', origin: 'user', ...ENDPOINT }))
    const chain = defs.map(({ id }) => ({ node: id, weight: 1 }))
    const [direct, routed] = await order({
      do: 'set',
      config: { nodes: { version: 1, defs, strategies: [{ id: 'both', name: 'Both', roles: { chat: { chain } } }] } },
      sessions: [
        { title: 'Direct', ...ENDPOINT, messages: [] },
        { title: 'Routed', provider: 'swarm', model: 'strategy:both', messages: [] },
      ],
    })
    // In turns, so that both meet the same load on the machine.
    const rounds = []
    while (rounds.length < WARM_ROUNDS + ROUNDS)
      rounds.push({ directMs: await firstWordMs(page, direct), routedMs: await firstWordMs(page, routed) })
    const counted = rounds.slice(WARM_ROUNDS)
    return [
      'the first word of an answer through a strategy, against its endpoint chosen directly',
      median(counted.map(({ directMs, routedMs }) => routedMs / directMs)),
      `${median(counted.map(({ routedMs }) => routedMs)).toFixed(0)} ms`,
    ]
  } finally {
    await stop()
    server.closeAllConnections()
    server.close()
  }
}
