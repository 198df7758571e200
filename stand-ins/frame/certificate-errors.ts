import { onChromiumStart } from './chromium.ts'
import type { Channel } from './connection.ts'

type Judge = (url: string, problem: string) => Promise<boolean>

const asking: { url: string; judge: Judge }[] = []

/** Lets `judge` decide about a page's certificates that Chromium rejects. */
export function handleCertificateErrors(page: Channel, judge: Judge): void {
  page.on('Security.certificateError', ({ requestURL }) => void asking.push({ url: requestURL, judge }))
}

// Handle the event in the browser's protocol session, which receives it right after the page's own session. In the
// page's session, Chromium drops the event if the page navigates before we respond, and the request fails. Vesk's page
// does navigate while it is connecting.
onChromiumStart(({ browser }) => {
  browser.on('Security.certificateError', async ({ eventId, errorType, requestURL }) => {
    const asker = asking.findIndex(({ url }) => url === requestURL)
    const [asked] = asker < 0 ? [] : asking.splice(asker, 1)
    const accepted = await asked?.judge(requestURL, errorType)
    await browser
      .send('Security.handleCertificateError', { eventId, action: accepted ? 'continue' : 'cancel' })
      .catch(() => {})
  })
  browser
    .send('Security.enable')
    .then(() => browser.send('Security.setOverrideCertificateErrors', { override: true }))
    .catch(() => {})
})
