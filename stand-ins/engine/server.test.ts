import { once } from 'node:events'
import { expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { listen } from './server.ts'

it('ends the earlier connection of a page, on which late words may still be on their way', async () => {
  const connected = vi.fn()
  const { port, disconnect } = await listen({
    host: '127.0.0.1',
    port: 0,
    secret: 's',
    certificate: null,
    answer: () => false,
    connected,
  })
  const connect = async (query = '') => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/acp?token=s${query}`)
    await once(socket, 'open')
    return socket
  }
  const others = [await connect(), await connect(), await connect('&page=b')]
  const earlier = await connect('&page=a')
  const ended = once(earlier, 'close')
  others.push(await connect('&page=a'))
  await ended
  expect(connected).toHaveBeenCalledTimes(5)
  expect(others.map(({ readyState }) => readyState)).toEqual(others.map(() => WebSocket.OPEN))
  disconnect()
})
