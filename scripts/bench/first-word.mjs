// From sending a message to the first word of its answer on the screen: through a strategy, and without one.
import { ENDPOINT, startEndpoint, WORD } from './endpoint.mjs'
import { median } from './median.mjs'
import { startVesk } from './running-vesk.mjs'

const WARM_ROUNDS = 3
const ROUNDS = 25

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
  const endpoint = await startEndpoint()
  const { page, order, stop } = await startVesk({ files: endpoint.files })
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
    endpoint.stop()
  }
}
