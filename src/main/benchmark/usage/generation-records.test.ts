import { beforeEach, expect, test, vi } from 'vitest'
import { surroundings } from '../surroundings.ts'
import { readGenerationRecords } from './generation-records.ts'

const fetched = vi.fn<typeof surroundings.fetch>()
surroundings.fetch = fetched
beforeEach(() => void fetched.mockReset())

const read = (ids: string[], limits: object = {}) =>
  readGenerationRecords(ids, { key: 'k', host: 'https://host.example/', retryDelaysMs: [1, 1], ...limits })

test('requests the provider’s record of a call up to three times if it is missing', async () => {
  const answers: Record<string, (() => Response)[]> = {
    late: [() => new Response('', { status: 404 }), () => Response.json({ data: { id: 'late' } })],
    never: Array(3).fill(() => new Response('', { status: 404 })),
    odd: [() => Response.json({ data: [] }), () => new Response('{'), () => Response.json([])],
  }
  fetched.mockImplementation(async (url) => answers[new URL(url).searchParams.get('id')!]!.shift()!())
  const { records, failures, timedOut } = await read(['late', 'never', 'odd'])
  expect([...records.values()]).toEqual([{ id: 'late' }, null, null])
  expect(Object.fromEntries(failures)).toEqual({ never: 'HTTP 404', odd: 'no generation record' })
  expect(timedOut).toBe(false)
  expect(fetched).toHaveBeenCalledTimes(2 + 3 + 3)
  expect(fetched.mock.calls[0]?.[0]).toBe('https://host.example/api/v1/generation?id=late')
})

test('requests at most four records from the provider at once, and none after the deadline', async () => {
  let [open, most] = [0, 0]
  fetched.mockImplementation(async (_url, init) => {
    most = Math.max(most, ++open)
    await new Promise((resolve) => init?.signal?.addEventListener('abort', resolve))
    open--
    throw init?.signal?.reason
  })
  const { failures, timedOut } = await read(['1', '2', '3', '4', '5'], { deadlineMs: 1_500 })
  expect(most).toBe(4)
  expect(timedOut).toBe(true)
  expect(failures.get('1')).toBe('TimeoutError')
  expect(failures.get('5')).toBe('read budget spent')
})
