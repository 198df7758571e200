import { expect, test, vi } from 'vitest'

vi.mock('../folders', () => import('../folders.fixture.ts'))

import { gateBenchmarkTier } from '../../../shared/benchmark/catalog.ts'
import { surroundings } from '../surroundings.ts'
import { answerBenchmarkCatalog } from './board-catalog.ts'

const board = vi.fn<typeof surroundings.fetch>()
surroundings.fetch = board

test('a board that answers nonsense leaves what it said last, and lets nothing start', async () => {
  const nonsense: [Response, string][] = [
    [new Response('<h1>Sign in</h1>'), 'catalog response carried no benchmarks array'],
    [Response.json({ benchmarks: {} }), 'catalog response carried no benchmarks array'],
    [new Response('', { status: 503 }), 'HTTP 503'],
  ]
  for (const [answer, detail] of nonsense) {
    board.mockResolvedValueOnce(answer.clone())
    expect(await answerBenchmarkCatalog()).toEqual({ error: 'catalog unreachable', detail })
  }
  board.mockResolvedValueOnce(Response.json({ benchmarks: [null, 'x', { scorerVersion: 7 }, { title: 'a' }] }))
  const benchmarks = [{ scorerVersion: 7 }, { title: 'a' }]
  expect(await answerBenchmarkCatalog()).toMatchObject({ ok: true, benchmarks })
  for (const [answer] of nonsense) {
    board.mockResolvedValueOnce(answer)
    const told = await answerBenchmarkCatalog()
    expect(told).toMatchObject({ ok: true, stale: true, benchmarks })
    expect(gateBenchmarkTier(told.ok ? told.benchmarks : null)).toContain('no single available stable benchmark')
  }
})
