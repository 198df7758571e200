import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { connectTools } from '../tool-client.ts'
import { isPublicAddress, publicAddressOf } from './public-proxy.ts'
import { searchInBrowser, targetOf } from './search-engines.ts'
import { WebBrowser } from './web-browser.ts'
import { createWebSearchServer } from './web-search-server.ts'

process.env.QUORVANE_BROWSER_EXECUTABLE ??= process.env.VESK_CHROMIUM ?? '/usr/bin/chromium'

const seen: string[] = []
const pages: Record<string, string> = {
  '/article': `<title>Tides</title><nav><a href="/home">Home</a></nav><main><h1>Tides</h1><p>The <b>moon </b>pulls.
    <a href="/more">More</a></p><ul><li>High<ul><li>Spring</li></ul></li><li>Low</li></ul><pre>a
  b</pre><table><tr><th>h<th>m<tr><td>1<td>2</table></main>
    <script>fetch('http://127.0.0.1:PORT/secret').catch(() => {}); document.querySelector('main').append('By script.')</script>`,
  '/empty': '<h3>No results</h3>',
  '/results': `<ol><li><h3><a href="https://r.pages.example/RU=https%3a%2f%2fone.org%2fa%3fb/RK=2">One</a></h3><p>About one.</p></li>
    <li><a href="https://two.org/"><div>two.org</div><div class="title">Two</div></a><div>About <b>two</b>.</div></li>
    <li><h3><a href="/next">Next page</a></h3></li></ol>`,
}
const web = createServer((request, answer) => {
  const { url = '' } = request
  seen.push(url)
  if (url === '/away') answer.writeHead(302, { Location: `http://127.0.0.1:${port()}/secret` }).end()
  else if (pages[url]) answer.setHeader('Content-Type', 'text/html').end(pages[url].replaceAll('PORT', String(port())))
  else answer.writeHead(404).end()
})
const port = () => (web.address() as AddressInfo).port
const page = (path: string) => `http://pages.example:${port()}${path}`

// Only this one name is taken for public; every other host goes through the real check.
const browser = new WebBrowser(async (host) => (host === 'pages.example' ? '127.0.0.1' : publicAddressOf(host)))
let tools: Awaited<ReturnType<typeof connectTools>>

beforeAll(async () => {
  await new Promise<void>((done) => web.listen(0, '127.0.0.1', done))
  const [client, server] = InMemoryTransport.createLinkedPair()
  await createWebSearchServer(browser, '').connect(server)
  tools = await connectTools(client)
})
afterAll(async () => {
  await browser.close()
  web.close()
})

it('reads a page as a person would see it, and lets it reach nothing private', async () => {
  const text = await tools.call('read_page', { url: page('/article') })
  expect(text).toBe(`Tides
${page('/article')}

# Tides

The **moon** pulls. [More](${page('/more')})

- High
  - Spring
- Low

\`\`\`
a
  b
\`\`\`

| h | m |
| --- | --- |
| 1 | 2 |

By script.`)
  await expect(tools.call('read_page', { url: page('/away') })).rejects.toThrow()
  await expect(tools.call('read_page', { url: page('/gone') })).rejects.toThrow('404')
  expect(seen).toContain('/away')
  expect(seen).not.toContain('/secret')
  expect(await tools.call('list_links', { url: page('/article') })).toContain(`[Home](${page('/home')})`)
})

it('asks the next search engine when one has nothing', async () => {
  const engines = ['/gone', '/empty', '/results'].map((path) => ({ name: path, address: () => page(path) }))
  expect(await searchInBrowser(browser, 'x', 5, engines)).toEqual([
    { title: 'One', url: 'https://one.org/a?b', snippet: 'About one.' },
    { title: 'Two', url: 'https://two.org/', snippet: 'About two.' },
  ])
  expect(await searchInBrowser(browser, 'x', 5, engines.slice(0, 2))).toEqual([])
  await expect(searchInBrowser(browser, 'x', 5, engines.slice(0, 1))).rejects.toThrow(
    'No search engine could be reached',
  )
  expect(targetOf('https://r.x/RU=%E0%A4%A/RK=2')).toBe('https://r.x/RU=%E0%A4%A/RK=2')
})

it('knows public addresses from private ones', () => {
  const addresses = [
    '93.184.216.34 2606:4700::1111',
    '0.0.0.0 10.1.2.3 100.64.0.1 127.8.8.8 169.254.169.254 172.20.0.1 192.168.0.1 224.0.0.1 255.255.255.255',
    ':: ::1 ::ffff:8.8.8.8 fe80::1 fd00::1 ff02::1 64:ff9b::7f00:1 2002:7f00:1:: localhost',
  ]
  const isPublic = addresses.flatMap((line) => line.split(' ')).filter(isPublicAddress)
  expect(isPublic).toEqual(['93.184.216.34', '2606:4700::1111'])
})
