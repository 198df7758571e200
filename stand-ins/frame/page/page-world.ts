import { askBeforeUse, type PermissionQuestion } from './permissions.ts'
import { allowPrivateMedia } from './private-media.ts'
import { freezeAll, joinWorlds } from './worlds.ts'

/**
 * The page's side of the frame. By number, this world offers: 1 exposes a value, 2 runs a function; and it reaches:
 * 1 asks about a permission, 2 opens a window. A frame inside the page has the question about permissions alone.
 */
export function startPageWorld(secret: string, privateSchemes: string[]): void {
  const { keep, reach } = joinWorlds(secret, 'page')
  askBeforeUse(reach(1) as (question: PermissionQuestion) => Promise<boolean>)
  if (window !== window.top) return
  allowPrivateMedia(privateSchemes)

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

  const openWindow = reach(2)
  window.open = (url = '', name = '', features = '') => {
    openWindow(new URL(url, document.baseURI).href, String(name), String(features))
    return null
  }
}
