import { expect, it, vi } from 'vitest'
import { readBackendLifetime } from './backend-lifetime.ts'

const idle = { link_host_enabled: false, detached_runs: false, active_run_ids: [] }
const lease = { acpUrl: 'wss://127.0.0.1:4000/acp?token=key', secretKey: 'key' }

it.each([
  ['reports whether runs or a connection to other Macs keep the engine running', 200, JSON.stringify(idle), idle],
  ['treats an engine that responds with the status 404 as an older version', 404, 'Not Found', 'legacy'],
  ['reports the HTTP status of a failed request', 500, '', 'The backend lifetime read failed (500).'],
  ['rejects a response that isn’t JSON', 200, '<html>', 'The backend returned an invalid lifetime state.'],
  [
    'rejects a response with an empty run ID',
    200,
    JSON.stringify({ ...idle, active_run_ids: [''] }),
    'The backend returned an invalid lifetime state.',
  ],
])('%s', async (_title, status, body, expected) => {
  const fetch = vi.fn(async () => new Response(body, { status }))
  expect(await readBackendLifetime(lease, fetch).catch((error) => error.message)).toEqual(expected)
  expect(fetch).toHaveBeenCalledWith(
    'https://127.0.0.1:4000/desktop/lifetime',
    expect.objectContaining({ headers: { 'X-Secret-Key': 'key' } }),
  )
})
