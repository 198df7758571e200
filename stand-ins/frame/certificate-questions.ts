import { whenChromiumRuns } from './chromium.ts'
import type { Channel } from './connection.ts'

type Judge = (url: string, problem: string) => Promise<boolean>

const asking: { url: string; judge: Judge }[] = []

/** Lets a page's owner decide about the certificates that Chromium doubts. */
export function judgeCertificates(page: Channel, judge: Judge): void {
  page.on('Security.certificateError', ({ requestURL }) => void asking.push({ url: requestURL, judge }))
}

// A question to the page's own session is dropped, and the request fails, when the page navigates before the answer:
// its router does so while the page connects. The browser's session is asked right after it, and waits.
whenChromiumRuns(({ browser }) => {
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
