import { lookup } from 'node:dns/promises'
import { createServer, request } from 'node:http'
import { type AddressInfo, BlockList, connect, isIP, type Socket } from 'node:net'

const reserved = new BlockList()
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  ['224.0.0.0', 3],
] as const)
  reserved.addSubnet(network, prefix, 'ipv4')

const globalUnicast = new BlockList()
globalUnicast.addSubnet('2000::', 3, 'ipv6')
/** Documentation, and the ranges that carry an IPv4 address inside. */
const notGlobal = new BlockList()
for (const [network, prefix] of [
  ['2001::', 23],
  ['2001:db8::', 32],
  ['2002::', 16],
] as const)
  notGlobal.addSubnet(network, prefix, 'ipv6')

/** Whether an address lies in the public internet, and not on this computer or in its own networks. */
export function isPublicAddress(address: string): boolean {
  if (isIP(address) === 4) return !reserved.check(address, 'ipv4')
  return isIP(address) === 6 && globalUnicast.check(address, 'ipv6') && !notGlobal.check(address, 'ipv6')
}

/** Gives the address to connect to, or fails when the host has no public one. */
export type ResolveHost = (host: string) => Promise<string>

export const publicAddressOf: ResolveHost = async (host) => {
  const addresses = await lookup(host.replace(/^\[|\]$/g, ''), { all: true }).catch(({ code }) => {
    throw new Error(`${host} was not found (${code}).`)
  })
  const found = addresses.find(({ address }) => isPublicAddress(address))
  if (!found) throw new Error(`${host} is not a public address.`)
  return found.address
}

/**
 * The browser's only way out. It connects to the very address that was checked, so neither a redirect, nor a part of a
 * page, nor a name that changes its address leads into a private network.
 */
export async function startPublicProxy(resolveHost: ResolveHost): Promise<{ url: string; close(): void }> {
  const server = createServer(async (incoming, answer) => {
    const refuse = (error: unknown) => {
      if (answer.headersSent) answer.destroy()
      else answer.writeHead(502, { 'Content-Type': 'text/plain' }).end(String((error as Error).message))
    }
    try {
      const url = new URL(incoming.url ?? '')
      if (url.protocol !== 'http:') throw new Error(`${url.protocol} addresses are not read.`)
      const outgoing = request({
        host: await resolveHost(url.hostname),
        port: url.port || 80,
        method: incoming.method,
        path: url.pathname + url.search,
        headers: incoming.headers,
      })
      outgoing.on('error', refuse).on('response', (response) => {
        answer.writeHead(response.statusCode ?? 502, response.headers)
        response.on('error', refuse).pipe(answer)
      })
      incoming.pipe(outgoing)
    } catch (error) {
      refuse(error)
    }
  })
  const sockets = new Set<Socket>()
  server.on('connection', (socket) => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
  })
  server.on('connect', async (incoming, client: Socket, head) => {
    client.on('error', () => {})
    try {
      const { hostname, port } = new URL(`http://${incoming.url}`)
      const target = connect(Number(port) || 80, await resolveHost(hostname), () => {
        client.write('HTTP/1.1 200 Connection Established\r\n\r\n')
        target.write(head)
        target.pipe(client).pipe(target)
      })
      target.on('error', () => client.destroy())
      client.on('close', () => target.destroy())
    } catch {
      client.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    }
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}
