import type { Page } from 'puppeteer-core'
import { launchChromium } from '../../chromium.ts'

/**
 * How long the browser may take, which is as long as an agent waits for a tool. A document full of photos takes minutes
 * on a slow computer.
 */
const PAGE_TIMEOUT_MS = 300_000

/**
 * Runs `work` with a page in a headless browser, which can render every writing system that this computer has a font
 * for. The page has no network access and runs no scripts of its own.
 */
export async function withBrowserPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
  const browser = await launchChromium()
  try {
    const page = await browser.newPage()
    page.setDefaultTimeout(PAGE_TIMEOUT_MS)
    await page.setJavaScriptEnabled(false)
    await page.setOfflineMode(true)
    return await work(page)
  } finally {
    await browser.close()
  }
}

export const escapeHtml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
