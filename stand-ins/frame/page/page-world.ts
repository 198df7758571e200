import { freezeAll, joinWorlds } from './worlds'

/** The page's side of `contextBridge`. Function 1 of this world exposes a value, function 2 runs a script's function. */
export function startPageWorld(secret: string): void {
  if (window !== window.top) return
  const { keep } = joinWorlds(secret, 'page')
  const { defineProperty } = Object
  keep((name: string, value: unknown) => {
    defineProperty(globalThis, name, { value: freezeAll(value), enumerable: true })
  })
  keep((eventName: string, args: unknown[], insert: () => void) => {
    let result: unknown
    const run = (event: Event) => {
      event.stopImmediatePropagation()
      result = (event as CustomEvent).detail(...args)
    }
    window.addEventListener(eventName, run, { once: true, capture: true })
    insert()
    return result
  })
}
