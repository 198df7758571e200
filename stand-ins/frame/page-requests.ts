import type { Protocol } from 'devtools-protocol'
import type { Channel } from './connection'
import { mediaAddress } from './local-server'
import { type HeaderLists, type Session, schemes } from './session'

type Paused = Protocol.Fetch.RequestPausedEvent

interface Rules {
  page: Channel
  session: Session
  webContentsId: number
  mainFrame: string
  /** Questions for which a page stands still go to this address, which no server answers. */
  syncAddress: string
  answerSync(text: string): string
  /** Whether a frame may go where a page leads it. */
  mayNavigate(url: string, isMainFrame: boolean): boolean
}

const ignore = () => {}
const base64 = (content: ArrayBuffer | string) => Buffer.from(content as string).toString('base64')
const entries = (headers: Headers) => [...headers].map(([name, value]) => ({ name, value }))

/** Stands between a page and the network: for what Chromium cannot fetch, must not load, or sends with other headers. */
export async function watchRequests(rules: Rules): Promise<void> {
  const { page, session, syncAddress } = rules
  const { headersReceived, beforeSendHeaders } = session.webRequest
  const hasHooks = Boolean(headersReceived || beforeSendHeaders)
  page.on('Fetch.requestPaused', (paused) => void answer(rules, paused, hasHooks).catch(ignore))
  await page.send('Fetch.enable', {
    patterns: [
      { urlPattern: `${syncAddress}*` },
      { urlPattern: '*', resourceType: 'Document' },
      ...[...schemes].map((scheme) => ({ urlPattern: `${scheme}:*` })),
      ...(hasHooks ? [{ urlPattern: 'http*' }] : []),
    ],
  })
}

async function answer(rules: Rules, paused: Paused, hasHooks: boolean): Promise<void> {
  const { page, session, syncAddress } = rules
  const { requestId, request, resourceType, frameId } = paused
  const fulfil = (responseCode: number, responseHeaders: Protocol.Fetch.HeaderEntry[], body?: string) =>
    page.send('Fetch.fulfillRequest', { requestId, responseCode, responseHeaders, body })

  if (request.url.startsWith(syncAddress))
    return fulfil(
      200,
      [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      base64(rules.answerSync(request.postData ?? '')),
    )
  if (schemes.has(new URL(request.url).protocol.slice(0, -1))) {
    if (resourceType === 'Media') return fulfil(302, [{ name: 'Location', value: mediaAddress(session, request.url) }])
    const { method, headers } = request
    const response = await session.answerScheme(new Request(request.url, { method, headers }))
    return fulfil(response.status, entries(response.headers), base64(await response.arrayBuffer()))
  }
  if (resourceType === 'Document' && paused.responseStatusCode === undefined)
    if (!rules.mayNavigate(request.url + (request.urlFragment ?? ''), frameId === rules.mainFrame))
      return page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  if (!hasHooks || !request.url.startsWith('http')) return page.send('Fetch.continueRequest', { requestId })
  return passHooks(rules, paused)
}

/** The session's hooks see a request before it is sent, and its answer before the page does. */
async function passHooks({ page, session, webContentsId }: Rules, paused: Paused): Promise<void> {
  const { requestId, request, responseStatusCode, responseHeaders = [] } = paused
  const { url, method } = request
  if (responseStatusCode === undefined) {
    const headers = await session.requestHeaders(url, method, request.headers as Record<string, string>, webContentsId)
    const list = Object.entries(headers).map(([name, value]) => ({ name, value: String(value) }))
    return page.send('Fetch.continueRequest', { requestId, headers: list, interceptResponse: true })
  }
  const lists: HeaderLists = {}
  for (const { name, value } of responseHeaders) lists[name] = [...(lists[name] ?? []), value]
  const hooked = await session.responseHeaders(url, method, responseStatusCode, lists, webContentsId)
  const list = Object.entries(hooked).flatMap(([name, values]) => [values].flat().map((value) => ({ name, value })))
  await page.send('Fetch.continueResponse', { requestId, responseCode: responseStatusCode, responseHeaders: list })
}
