import { isText } from '../../../shared/checks.ts'
import { isServingRow, type ServingRow } from '../../../shared/engine-status/engine-serving.ts'
import {
  type MeasuredRunsResult,
  NO_BACKEND,
  validateMeasuredRuns,
} from '../../../shared/engine-status/measured-runs.ts'
import { errorText } from '../../../shared/error-text.ts'
import { isRecord } from '../../../shared/is-record.ts'
import type { BackendLease } from '../../backend/backend-leases.ts'
import type { HttpFetch } from '../../backend/readiness.ts'
import { fetchText, toJsonResult } from './bounded-read.ts'
import { STATUS_READ_BUDGET_MS } from './engine-status-read.ts'

type Failure = { ok: false; detail: string }
export type ServingRowsResult = { ok: true; rows: ServingRow[] } | Failure
type Backend = Pick<BackendLease, 'acpUrl' | 'secretKey'>

const toFailure = (detail: string): Failure => ({ ok: false, detail })

const HTTP_SCHEMES: Record<string, string> = { 'ws:': 'http:', 'wss:': 'https:', 'http:': 'http:', 'https:': 'https:' }

function httpBaseOf(acpUrl: string): string | null {
  if (!URL.canParse(acpUrl)) return null
  const { protocol, host } = new URL(acpUrl)
  return protocol in HTTP_SCHEMES ? `${HTTP_SCHEMES[protocol]}//${host}` : null
}

const createRouteReader =
  (route: string, readsRefusal: boolean) =>
  async (base: string, secret: string, fetch: HttpFetch, budgetMs: number) => {
    const read = await fetchText(base + route, fetch, budgetMs, { headers: { 'X-Secret-Key': secret }, readsRefusal })
    if (!read.answered && !read.isTimeout) return toFailure(errorText(read.error))
    const said = read.answered && read.text ? `: ${read.text}` : ''
    const result = toJsonResult(read, {
      refused: (status) =>
        status === 404 ? `this Vesk backend predates ${route}` : `Vesk backend returned ${status}${said}`,
      timeout: `Vesk backend did not answer within ${budgetMs} ms`,
    })
    return result.ok ? result : toFailure(result.detail)
  }

const readMeasuredRoute = createRouteReader('/mlx-engine/measured-runs', true)
const readServingRoute = createRouteReader('/mlx-engine/serving', false)
type RouteQuestion = Parameters<typeof readServingRoute>

export async function readMeasuredRuns(...question: RouteQuestion): Promise<MeasuredRunsResult> {
  const read = await readMeasuredRoute(...question)
  if (!read.ok) return read
  const answer = validateMeasuredRuns(read.body)
  return isText(answer) ? toFailure(answer) : { ok: true, answer }
}

export async function readServingRows(...question: RouteQuestion): Promise<ServingRowsResult> {
  const read = await readServingRoute(...question)
  if (!read.ok) return read
  const rows = isRecord(read.body) && read.body.serving
  if (!Array.isArray(rows)) return toFailure('Vesk backend answered without a serving list')
  const odd = rows.findIndex((row) => !isServingRow(row))
  return odd < 0 ? { ok: true, rows } : toFailure(`serving row ${odd} is not a serving row`)
}

async function readFromBackend<T>(
  { acpUrl, secretKey }: Backend,
  fetch: HttpFetch,
  read: (...question: RouteQuestion) => Promise<T>,
) {
  const base = httpBaseOf(acpUrl)
  return base ? read(base, secretKey, fetch, STATUS_READ_BUDGET_MS) : toFailure('a Vesk backend has no http address')
}

/**
 * Returns the requests that the backends are serving, or an error if any backend can't be read. With an incomplete
 * list, we would mistake one of our own chats for another app.
 */
export async function readAllServingRows(backends: readonly Backend[], fetch: HttpFetch): Promise<ServingRowsResult> {
  if (backends.length === 0) return toFailure(NO_BACKEND)
  const rows: ServingRow[] = []
  for (const backend of backends) {
    const read = await readFromBackend(backend, fetch, readServingRows)
    if (!read.ok) return read
    rows.push(...read.rows)
  }
  return { ok: true, rows }
}

export async function readAllMeasuredRuns(
  backends: readonly Backend[],
  fetch: HttpFetch,
): Promise<MeasuredRunsResult[]> {
  const results: MeasuredRunsResult[] = []
  for (const backend of backends) results.push(await readFromBackend(backend, fetch, readMeasuredRuns))
  return results
}
