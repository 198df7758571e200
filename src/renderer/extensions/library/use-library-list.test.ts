import { expect, it, vi } from 'vitest'
import { createLibraryList } from './use-library-list.ts'

function heldList() {
  const reads: { resolve: (list: string[]) => void; reject: (reason: Error) => void }[] = []
  const read = () => new Promise<string[]>((resolve, reject) => reads.push({ resolve, reject }))
  const nth = (n: number) => vi.waitUntil(() => reads[n], { interval: 1, timeout: 10_000 })
  return { ...createLibraryList({ read, empty: [] }), reads, nth }
}

it('makes one more read of all that is asked during one, also when that one fails', async () => {
  const { store, reload, reads, nth } = heldList()
  const done = reload()
  const first = await nth(0)
  for (let i = 0; i < 3; i++) void reload()
  first.reject(new Error('Gone'))
  const second = await nth(1)
  expect(store.get()).toEqual({ list: [], loaded: true, error: 'Gone' })
  second.resolve(['new'])
  await done
  expect([store.get(), reads.length]).toEqual([{ list: ['new'], loaded: true }, 2])
})

it('lets neither an older read nor a failure undo a change', async () => {
  const { store, reload, change, nth } = heldList()
  const done = reload()
  const first = await nth(0)
  change(() => ['saved'])
  first.resolve(['stale'])
  const second = await nth(1)
  second.reject(new Error('Gone'))
  await done
  expect(store.get()).toEqual({ list: ['saved'], loaded: true, error: 'Gone' })
})
