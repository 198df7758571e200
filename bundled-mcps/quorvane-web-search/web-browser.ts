import type { Browser, Page } from 'puppeteer-core'
import { launchChromium } from '../chromium.ts'
import { publicAddressOf, type ResolveHost, startPublicProxy } from './public-proxy.ts'

const IDLE_MS = 60_000
const LOAD_MS = 60_000
const UNSEEN = ['image', 'media', 'font']

/** One browser for all calls. It starts with the first page and ends when none was wanted for a while. */
export class WebBrowser {
  #running: Promise<{ browser: Browser; close(): Promise<void> }> | undefined
  #pages = 0
  #idle: NodeJS.Timeout | undefined
  #resolveHost: ResolveHost

  constructor(resolveHost: ResolveHost = publicAddressOf) {
    this.#resolveHost = resolveHost
  }

  /** Opens a public web page for as long as the reader works on it. */
  async read<T>(address: string, reader: (page: Page) => Promise<T>): Promise<T> {
    await this.#check(address)
    clearTimeout(this.#idle)
    this.#pages++
    let page: Page | undefined
    try {
      const { browser } = await this.#start()
      page = await browser.newPage()
      await page.setUserAgent({ userAgent: (await browser.userAgent()).replace('Headless', '') })
      await page.setRequestInterception(true)
      page.on('request', (request) => {
        const done = UNSEEN.includes(request.resourceType()) ? request.abort() : request.continue()
        done.catch(() => {})
      })
      const response = await page.goto(address, { waitUntil: 'domcontentloaded', timeout: LOAD_MS })
      if (response && response.status() >= 400)
        throw new Error(`${address} answered ${response.status()} ${response.statusText()}`.trim())
      // Pages that are put together by scripts are given a moment for it.
      await page.waitForNetworkIdle({ idleTime: 400, timeout: 4000 }).catch(() => {})
      return await reader(page)
    } finally {
      await page?.close().catch(() => {})
      this.#pages--
      if (this.#pages === 0) this.#idle = setTimeout(() => void this.close(), IDLE_MS).unref()
    }
  }

  async close(): Promise<void> {
    clearTimeout(this.#idle)
    const running = this.#running
    this.#running = undefined
    await running?.then(({ close }) => close()).catch(() => {})
  }

  async #check(address: string): Promise<void> {
    if (!URL.canParse(address)) throw new Error(`${address} is not a web address.`)
    const { protocol, hostname } = new URL(address)
    if (protocol !== 'http:' && protocol !== 'https:')
      throw new Error(`Only http and https addresses are read, not ${protocol}`)
    await this.#resolveHost(hostname)
  }

  async #start() {
    this.#running ??= this.#launch()
    const running = this.#running
    const forget = () => {
      if (this.#running === running) this.#running = undefined
    }
    try {
      const started = await running
      started.browser.once('disconnected', forget)
      return started
    } catch (error) {
      forget()
      throw error
    }
  }

  async #launch() {
    const proxy = await startPublicProxy(this.#resolveHost)
    try {
      const browser = await launchChromium([
        `--proxy-server=${proxy.url}`,
        // Without this the browser reaches this computer itself past the proxy.
        '--proxy-bypass-list=<-loopback>',
        '--force-webrtc-ip-handling-policy=disable_non_proxied_udp',
      ])
      browser.once('disconnected', () => proxy.close())
      return { browser, close: () => browser.close() }
    } catch (error) {
      proxy.close()
      throw error
    }
  }
}
