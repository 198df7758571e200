import { decode, encode } from '../wire'
import { Emitter } from './emitter'
import { joinWorlds } from './worlds'

export interface IsolatedConfig {
  secret: string
  /** The name under which the main process listens; it exists in this world alone. */
  binding: string
  syncAddress: string
  process: Record<string, unknown>
}

export type ToMain =
  | [kind: 'ready']
  | [kind: 'send', channel: string, args: unknown[]]
  | [kind: 'invoke', id: number, channel: string, args: unknown[]]

export type ToPage =
  | [kind: 'push', channel: string, args: unknown[]]
  | [kind: 'answer', id: number, value: unknown]
  | [kind: 'failure', id: number, message: string]

type Preload = (require: (name: string) => unknown, process: unknown, module: { exports: object }) => void

/** Runs before any script of the page, in a world that the page cannot reach, and starts the preload script in it. */
export function startIsolatedWorld(config: IsolatedConfig, preload: Preload): void {
  if (window !== window.top) return
  const send = (...message: ToMain) =>
    (globalThis as unknown as Record<string, (text: string) => void>)[config.binding]!(encode(message))

  const asked = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let lastId = 0
  const events = new Emitter()
  const ipcRenderer = Object.assign(events, {
    send: (channel: string, ...args: unknown[]) => send('send', channel, args),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise((resolve, reject) => {
        asked.set(++lastId, { resolve, reject })
        send('invoke', lastId, channel, args)
      }),
    sendSync(channel: string, ...args: unknown[]) {
      const request = new XMLHttpRequest()
      request.open('POST', config.syncAddress, false)
      request.send(encode([channel, args]))
      return decode(request.responseText)
    },
  })

  const { reach } = joinWorlds(config.secret, 'isolated')
  const expose = reach(1)
  const runInPage = reach(2)
  const contextBridge = {
    exposeInMainWorld: (name: string, value: unknown) => void expose(name, value),
    executeInMainWorld: ({ func, args = [] }: { func: (...args: never[]) => unknown; args?: unknown[] }) => {
      const eventName = crypto.randomUUID()
      return runInPage(eventName, args, () => {
        // Only a script element runs text in the page's world without a question to the main process.
        const script = document.createElement('script')
        script.textContent = `window.dispatchEvent(new CustomEvent('${eventName}',{detail:(${func})}))`
        const parent = document.documentElement ?? document
        parent.append(script)
        script.remove()
      })
    },
  }
  const webUtils = { getPathForFile: (_file: File) => '' }

  Object.assign(globalThis, {
    frameReceive(text: string) {
      const message = decode(text) as ToPage
      switch (message[0]) {
        case 'push':
          return void events.emit(message[1], { sender: ipcRenderer, ports: [] }, ...message[2])
        case 'answer':
          asked.get(message[1])?.resolve(message[2])
          return void asked.delete(message[1])
        case 'failure':
          asked.get(message[1])?.reject(new Error(message[2]))
          return void asked.delete(message[1])
      }
    },
  })
  send('ready')

  const electron = { contextBridge, ipcRenderer, webUtils }
  const require = (name: string) => {
    if (name === 'electron') return electron
    throw new Error(`module not found: ${name}`)
  }
  preload(require, config.process, { exports: {} })
}
