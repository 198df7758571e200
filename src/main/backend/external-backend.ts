import { setTimeout as pause } from 'node:timers/promises'
import { normalizeExternalAcpUrl } from '../../shared/acp-url.ts'
import { type HttpFetch, readinessLimits } from './readiness.ts'

const { totalMs, intervalMs, requestMs } = readinessLimits

export function externalAcpUrl(base: string, secret: string): string {
  const url = new URL(`${normalizeExternalAcpUrl(base)}/acp`)
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:'
  url.searchParams.set('token', secret)
  return url.href
}

/** Whether the engine answers and takes the secret. A plain request to its endpoint is refused as such, but only then. */
export async function checkExternalBackend(base: string, secret: string, fetch: HttpFetch): Promise<boolean> {
  const acp = new URL(`${base}/acp`)
  acp.searchParams.set('token', secret)
  const statusOf = (url: string, headers?: Record<string, string>) =>
    fetch(url, { headers, signal: AbortSignal.timeout(requestMs) }).then(
      ({ status }) => status,
      () => 0,
    )
  const deadline = performance.now() + totalMs
  while (performance.now() < deadline) {
    const status = await statusOf(`${base}/status`, { 'X-Secret-Key': secret })
    if (status >= 200 && status < 300) {
      const answer = await statusOf(acp.href)
      if (answer === 406) return true
      if (answer === 401 || answer === 403) return false
    }
    await pause(intervalMs)
  }
  return false
}
