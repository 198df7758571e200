import { expect, it } from 'vitest'
import { isLoopbackAcpUrl, toAcpHttpBase } from './acp-url.ts'

it.each([
  ['local', 'wss://127.0.0.1:8443/acp?token=secret#x', 'https://127.0.0.1:8443', true],
  ['local', 'ws://LOCALHOST/engine/acp//', 'http://localhost/engine', true],
  ['local', 'ws://[::1]:3000/acp', 'http://[::1]:3000', true],
  ['remote', 'wss://10.0.0.1/acp', 'https://10.0.0.1', false],
  ['remote', 'wss://127.0.0.1.example.com/myacp', 'https://127.0.0.1.example.com/myacp', false],
])('recognizes the %s engine %s, whose HTTP address is %s', (_where, url, base, isLoopback) => {
  expect([toAcpHttpBase(url), isLoopbackAcpUrl(url)]).toEqual([base, isLoopback])
})

it.each([
  ['getting the HTTP address of an engine', toAcpHttpBase],
  ['checking whether an engine is local', isLoopbackAcpUrl],
])('rejects an address that doesn’t begin with ws: or wss: when %s', (_name, read) => {
  expect(() => read('https://localhost/acp')).toThrow('ACP URL must use ws: or wss:, got https:')
})
