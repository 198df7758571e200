import { session } from 'electron'
import type { ExternalMarlod } from '../../shared/settings.ts'
import { externalBackendForPolicy } from '../windows/external-backend-choice.ts'

const LOOPBACK = ['127.0.0.1', 'localhost'].flatMap((host) =>
  ['http', 'https', 'ws', 'wss'].map((scheme) => `${scheme}://${host}:*`),
)
const MEDIA = "'self' quorvane-agent-asset: marlo-controller-asset: data:"

/** The URL of an external engine that is switched on: "invalid" when it is no URL, nothing when there is none. */
function externalUrl(backend: ExternalMarlod | undefined): URL | 'invalid' | undefined {
  if (!backend?.enabled || !backend.url) return
  return URL.canParse(backend.url) ? new URL(backend.url) : 'invalid'
}

/** Pages load their own files and pictures of the web, and speak only to engines: those on this computer and the one that the person named. */
export function buildCsp(backend: ExternalMarlod | undefined): string {
  const connections = ["'self'", ...LOOPBACK]
  const external = externalUrl(backend)
  if (external === 'invalid') console.warn('Invalid external marlod URL in settings, skipping CSP entry')
  else if (external)
    connections.push(
      `${external.protocol}//${external.host}`,
      `${external.protocol === 'https:' ? 'wss' : 'ws'}://${external.host}`,
    )
  const directives = [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "script-src 'self' 'unsafe-inline'",
    `img-src ${MEDIA} https:`,
    `connect-src ${connections.join(' ')}`,
    "object-src 'none'",
    "frame-src 'self' https: http:",
    "font-src 'self' data: https:",
    `media-src ${MEDIA} blob: mediastream: http://127.0.0.1:*`,
    "form-action 'none'",
    "base-uri 'self'",
    "manifest-src 'self'",
    "worker-src 'self'",
  ]
  // Plain http to an engine elsewhere would be turned into https and fail.
  if (!(external instanceof URL && external.protocol === 'http:')) directives.push('upgrade-insecure-requests')
  return directives.map((directive) => `${directive};`).join('')
}

/** Every answer that the default session gets carries the policy of that moment's settings. */
export function installContentPolicy(): void {
  session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders }, callback) =>
    callback({
      responseHeaders: { ...responseHeaders, 'Content-Security-Policy': [buildCsp(externalBackendForPolicy())] },
    }),
  )
}

const PAGE_ORIGIN = 'http://localhost:5173'

/** Requests of pages name one origin, whatever address the page was loaded from. */
export function installRequestHeaders(): void {
  session.defaultSession.webRequest.onBeforeSendHeaders(({ webContentsId, requestHeaders }, callback) =>
    callback({
      requestHeaders: webContentsId === undefined ? requestHeaders : { ...requestHeaders, Origin: PAGE_ORIGIN },
    }),
  )
}
