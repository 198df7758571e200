import type { Browser, Page } from 'puppeteer-core'
import { launchChromium } from '../chromium.ts'
import { publicAddressOf, type ResolveHost, startPublicProxy } from './public-proxy.ts'

const IDLE_MS = 60_000
const LOAD_MS = 60_000
const UNSEEN = ['image', 'media', 'font']

const LARGEST_PDF = 100 * 2 ** 20

/** The browser shows no page for an address that gives it a file. */
const isDownload = ({ message }: Error) => message.includes('net::ERR_ABORTED')

/** Asks again for what the browser would show in a viewer or store, on the same way as it does. */
async function loadPdf(page: Page, address: string): Promise<Uint8Array> {
  const session = await page.createCDPSession()
  const { frameTree } = await session.send('Page.getFrameTree')
  const { resource } = await session.send('Network.loadNetworkResource', {
    frameId: frameTree.frame.id,
    url: address,
    options: { disableCache: false, includeCredentials: true },
  })
  const { success, stream, netErrorName, httpStatusCode } = resource
  if (!success || !stream) throw new Error(`${address} could not be loaded (${netErrorName ?? httpStatusCode}).`)
  const pieces: Buffer[] = []
  let length = 0
  for (let isOver = false; !isOver; ) {
    const { data, base64Encoded, eof } = await session.send('IO.read', { handle: stream })
    pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
    length += pieces.at(-1)!.length
    if (length > LARGEST_PDF) throw new Error(`${address} is too long to be read here.`)
    if (length >= 5 && !pieces[0]!.toString('latin1').startsWith('%PDF-'))
      throw new Error(`${address} is a file to download, and no PDF: it cannot be read here.`)
    isOver = eof
  }
  return new Uint8Array(Buffer.concat(pieces))
}

/** The whole page is read, so an anchor is of no use there; its scripts could pass on what stands in it. */
const withoutAnchor = (address: string) => address.replace(/#(?![/!])[\s\S]*$/, '')

/** One browser for all calls. It starts with the first page and ends when none was wanted for a while. */
export class WebBrowser {
  #running: Promise<{ browser: Browser; close(): Promise<void> }> | undefined
  #pages = 0
  #idle: NodeJS.Timeout | undefined
  #resolveHost: ResolveHost

  constructor(resolveHost: ResolveHost = publicAddressOf) {
    this.#resolveHost = resolveHost
  }

  /** Opens a public web page for as long as the reader works on it. A PDF comes as a file beside it. */
  async read<T>(given: string, reader: (page: Page, pdf?: Uint8Array) => Promise<T>): Promise<T> {
    const address = withoutAnchor(given)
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
      const response = await page
        .goto(address, { waitUntil: 'domcontentloaded', timeout: LOAD_MS })
        .catch((error: Error) => {
          if (isDownload(error)) return 'download' as const
          throw error
        })
      if (response === 'download') return await reader(page, await loadPdf(page, address))
      if (response && response.status() >= 400)
        throw new Error(`${address} answered ${response.status()} ${response.statusText()}`.trim())
      if (/^application\/pdf\b/i.test(response?.headers()['content-type'] ?? ''))
        return await reader(page, await loadPdf(page, page.url()))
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
