import { createIntl } from 'react-intl'
import { vi } from 'vitest'

// biome-ignore lint/suspicious/noExplicitAny: each test knows the parameters of the methods that it answers
type Answer = (params: any) => unknown

/** An engine that a test answers for, by the last word of a method and with as few members as it likes. */
export const engine = {
  answers: {} as Record<string, Answer>,
  calls: [] as [word: string, params: unknown][],
  callsOf: (word: string) => engine.calls.filter(([called]) => called === word).map(([, params]) => params),
  /** The calls of a method stay open until the test ends each. */
  hold(word: string) {
    const open: Record<'resolve' | 'reject', (value: unknown) => void>[] = []
    engine.answers[word] = () => new Promise((resolve, reject) => open.push({ resolve, reject }))
    return open
  },
}

/** In the place of the window's connection. Link's and the engine's "status" are told apart as "link" and "status". */
export const getEngineClient = async () => ({
  extMethod: async (method: string, params: unknown) => {
    const word = method.endsWith('quorvaneLink/status') ? 'link' : method.split('/').at(-1)!
    engine.calls.push([word, params])
    return engine.answers[word]?.(params) ?? {}
  },
})

export const onConnectionOpened = () => {}
export const onConnectionClosed = () => {}

export const intl = createIntl({ locale: 'en', onError: () => {} })

export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** A fresh engine, clock, storage and bridge. */
export function setStage() {
  vi.useFakeTimers()
  engine.answers = {}
  engine.calls = []
  localStorage.clear()
  sessionStorage.clear()
  const bridge = {
    linkReport: vi.fn(),
    mlxEngineReport: vi.fn(),
    mlxDistributedReport: vi.fn(),
    mlxRemoteReport: vi.fn(),
    mlxLiveStatus: vi.fn(),
    mlxEngineActivity: vi.fn(),
    touchLocalNetwork: vi.fn(),
  }
  vi.stubGlobal('desktopBridge', bridge)
  return bridge
}
