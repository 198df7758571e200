import { randomUUID } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import type { Session } from './session'

const served = new Map<string, { session: Session; url: string }>()
const names = new Map<string, string>()
let server: Promise<Server> | undefined

const start = () =>
  new Promise<Server>((resolve) => {
    const made = createServer(async (request, response) => {
      const media = served.get(request.url!.slice(1))
      if (!media) return void response.writeHead(404).end()
      const { session, url } = media
      const { range } = request.headers
      const answer = await session.answerScheme(
        new Request(url, { method: request.method, headers: range ? { range } : {} }),
      )
      response.writeHead(answer.status, Object.fromEntries(answer.headers))
      if (!answer.body) return void response.end()
      const body = Readable.fromWeb(answer.body as import('node:stream/web').ReadableStream)
      body.on('error', () => response.destroy())
      response.on('close', () => body.destroy())
      body.pipe(response)
    })
    made.listen(0, '127.0.0.1', () => resolve(made))
    made.unref()
  })

/**
 * Chromium seeks only in media that come over http. So sound and film of a private scheme are played from an address of
 * this computer that no one can guess.
 */
export async function mediaAddress(session: Session, url: string): Promise<string> {
  server ??= start()
  const { port } = (await server).address() as AddressInfo
  const name = names.get(url) ?? randomUUID()
  names.set(url, name)
  served.set(name, { session, url })
  return `http://127.0.0.1:${port}/${name}`
}
