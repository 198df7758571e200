import { WORD } from './endpoint.mjs'

/** Runs in the page, by its own clock, from the next key on. */
function timeNextAnswer(chat, { word, untilIdle }) {
  const count = () => chat.textContent.split(word).length
  const before = count()
  window.answerMs = new Promise((done) => {
    let began
    addEventListener('keydown', () => (began = performance.now()), { once: true, capture: true })
    const changes = new MutationObserver(() => {
      if (count() === before || (untilIdle && !chat.querySelector('[data-chat-state="idle"]'))) return
      changes.disconnect()
      done(performance.now() - began)
    })
    changes.observe(chat, { subtree: true, childList: true, characterData: true, attributes: untilIdle })
  })
}

/** From sending a message to the endpoint's word on the screen; with `untilIdle`, to the composer being free again. */
export async function timeAnswer(chat, { untilIdle = false } = {}) {
  const composer = chat.getByTestId('chat-input')
  await composer.fill('Will you?')
  // Showing the chat is not part of the wait.
  await chat.page().waitForTimeout(300)
  await chat.evaluate(timeNextAnswer, { word: WORD, untilIdle })
  await composer.press('Enter')
  return chat.page().evaluate(() => window.answerMs)
}

/** Shows a chat and gives it, once it can be written in. */
export async function showChat(page, session) {
  await page.evaluate((id) => {
    location.hash = `#/pair?resumeSessionId=${id}`
  }, session)
  const chat = page.locator(`[data-session-id="${session}"]:visible`)
  await chat.locator('[data-chat-state="idle"]').waitFor()
  return chat
}
