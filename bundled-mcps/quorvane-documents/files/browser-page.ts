import type { Page } from 'puppeteer-core'
import { launchChromium } from '../../chromium.ts'

/** As long as an agent waits. An album takes minutes on a slow computer. */
const LONGEST_MS = 300_000

/** The browser sets text in every script that this computer has a font for. It gets no network and runs no code. */
export async function withBrowserPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
  const browser = await launchChromium()
  try {
    const page = await browser.newPage()
    page.setDefaultTimeout(LONGEST_MS)
    await page.setJavaScriptEnabled(false)
    await page.setOfflineMode(true)
    return await work(page)
  } finally {
    await browser.close()
  }
}

export const escapeHtml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
