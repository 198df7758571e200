import { askBeforeUsingApis, type PermissionQuestion } from './permissions.ts'
import { allowPrivateMedia } from './private-media.ts'
import { connectContexts, freezeAll } from './worlds.ts'

/**
 * Starts our script in the page's own JavaScript context. It calls functions of the isolated context by number: 1 asks
 * for a permission, and 2 opens a window. The isolated context calls ours in the same way: 1 exposes a value, and 2
 * runs a function. Frames inside the page can only ask for permissions.
 */
export function startPageWorld(secret: string, privateSchemes: string[]): void {
  const { keep, reach } = connectContexts(secret, 'page')
  askBeforeUsingApis(reach(1) as (question: PermissionQuestion) => Promise<boolean>)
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
