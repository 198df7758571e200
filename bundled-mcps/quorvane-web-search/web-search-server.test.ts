import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { connectTo } from '../tool-client.ts'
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
  '/empty': '<input name="q" value="high  tide"><h3>No results</h3>',
  '/consent': '<input name="agree" value="yes"><h3>Before you go on</h3>',
  '/robot': '<input value="high tide"><div class="g-captcha"></div>',
  '/notices': `<header><h1>Harbour</h1></header><article><h2>Monday</h2><p>Closed.</p></article>
    <article><h2>Tuesday</h2><p>Open from nine to five, and the crane works as well.</p></article>
    <article><h2>Friday</h2><p>Storm.</p></article>`,
  '/prices': `<h1>Prices</h1><table><caption>By day</caption><tr><th rowspan=2>Boat<th colspan=2>Weekday<th><h3>Sunday</h3>
    <tr><th>early<th>late<th>all day
    <tr><td><p>Small</p><p>(two)</p><td>10<td><td><div>12<sup>1</sup></div><tr><td>Large<td colspan=2>30<td>44</table>
    <article class="comment">Thank you!</article>`,
  '/story': `<nav><a href="/">Home</a></nav><article><h1>Tides</h1><p>${'The moon pulls. '.repeat(9)}</p></article><p>Imprint</p>`,
  '/results': `<ol><li><h3><a href="https://r.pages.example/RU=https%3a%2f%2fone.org%2fa%3fb/RK=2">One</a></h3><p>About one.</p></li>
    <li><a href="https://two.org/"><div>two.org</div><div class="title">Two</div></a><div>About <b>two</b>.</div></li>
    <li><h3><a href="/next">Next page</a></h3></li></ol>`,
}
let pdf: Uint8Array
const web = createServer((request, answer) => {
  const { url = '' } = request
  seen.push(url)
  if (url === '/away') answer.writeHead(302, { Location: `http://127.0.0.1:${port()}/secret` }).end()
  else if (/\.(pdf|zip)$/.test(url)) {
    const isShown = url === '/shown.pdf'
    answer.setHeader('Content-Type', isShown ? 'application/pdf' : 'application/octet-stream')
    answer.end(url.endsWith('.zip') ? 'PK\x03\x04 and more' : pdf)
  } else if (pages[url])
    answer.setHeader('Content-Type', 'text/html').end(pages[url].replaceAll('PORT', String(port())))
  else answer.writeHead(404).end()
})
const port = () => (web.address() as AddressInfo).port
const page = (path: string) => `http://pages.example:${port()}${path}`

// Only this one name is taken for public; every other host goes through the real check.
const browser = new WebBrowser(async (host) => (host === 'pages.example' ? '127.0.0.1' : publicAddressOf(host)))
const tools = await connectTo(createWebSearchServer(browser, ''))

beforeAll(async () => {
  const made = await PDFDocument.create()
  made.addPage().drawText('Invoice 7')
  pdf = await made.save()
  await new Promise<void>((done) => web.listen(0, '127.0.0.1', done))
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
  expect(await tools.call('read_page', { url: page('/article#sk-1') })).toBe(text)
  await expect(tools.call('read_page', { url: page('/away') })).rejects.toThrow()
  await expect(tools.call('read_page', { url: page('/gone') })).rejects.toThrow('404')
  expect(seen).toContain('/away')
  expect(seen).not.toContain('/secret')
  expect(await tools.call('list_links', { url: page('/article') })).toContain(`[Home](${page('/home')})`)
})

it('leaves out nothing that a page without a marked main part shows', async () => {
  const read = async (path: string) => (await tools.call('read_page', { url: page(path) })).split('\n\n').slice(1)
  expect(await read('/notices')).toEqual([
    '# Harbour',
    '## Monday',
    'Closed.',
    '## Tuesday',
    'Open from nine to five, and the crane works as well.',
    '## Friday',
    'Storm.',
  ])
  expect(await read('/prices')).toEqual([
    '# Prices',
    'By day',
    `| Boat | Weekday |  | Sunday |
| --- | --- | --- | --- |
|  | early | late | all day |
| Small (two) | 10 |  | 12<sup>1</sup> |
| Large | 30 |  | 44 |`,
    'Thank you!',
  ])
  expect(await read('/story')).toEqual(['# Tides', 'The moon pulls. '.repeat(9).trim()])
})

it('reads a PDF as one on disk, whether the browser would show or store it', async () => {
  for (const path of ['/shown.pdf', '/stored.pdf'])
    expect(await tools.call('read_page', { url: page(path) })).toBe(`${page(path)}\n\n## Page 1\n\nInvoice 7`)
  await expect(tools.call('read_page', { url: page('/all.zip') })).rejects.toThrow('no PDF')
  await expect(tools.call('list_links', { url: page('/shown.pdf') })).rejects.toThrow('read_page gives its text')
})

it('asks the next search engine when one has nothing or would not answer', async () => {
  const search = (...paths: string[]) => {
    const engines = paths.map((path) => ({ name: path, address: () => page(path) }))
    return searchInBrowser(browser, 'high tide', 5, engines)
  }
  expect((await search('/gone', '/empty', '/consent', '/results')).results).toEqual([
    { title: 'One', url: 'https://one.org/a?b', snippet: 'About one.' },
    { title: 'Two', url: 'https://two.org/', snippet: 'About two.' },
  ])
  const refusal = (path: string) => `${path} would not answer: it asks for consent, or takes this for a robot.`
  expect(await search('/consent', '/empty')).toEqual({ results: [], refusals: [refusal('/consent')] })
  await expect(search('/consent', '/robot')).rejects.toThrow(`${refusal('/consent')} ${refusal('/robot')}`)
  await expect(search('/gone')).rejects.toThrow(/No search engine has answered.*404/)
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
