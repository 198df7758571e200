import { freezeAll, joinWorlds } from './worlds'

/** Calls of the web's own that need a permission: where they are, and what the permission is called. */
const GUARDED: [owner: () => object | undefined, method: string, permission: string][] = [
  [() => navigator.mediaDevices, 'getUserMedia', 'media'],
  [() => navigator.mediaDevices, 'getDisplayMedia', 'display-capture'],
  [() => navigator.clipboard, 'write', 'clipboard-sanitized-write'],
  [() => navigator.clipboard, 'writeText', 'clipboard-sanitized-write'],
  [() => navigator.clipboard, 'read', 'clipboard-read'],
  [() => navigator.clipboard, 'readText', 'clipboard-read'],
]

/**
 * The page's side of the frame. By number, this world offers: 1 exposes a value, 2 runs a function; and it reaches:
 * 1 opens a window, 2 asks for a permission.
 */
export function startPageWorld(secret: string): void {
  if (window !== window.top) return
  const { keep, reach } = joinWorlds(secret, 'page')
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

  const openWindow = reach(1)
  const askPermission = reach(2) as (permission: string, details: object) => Promise<boolean>
  window.open = (url = '', name = '', features = '') => {
    openWindow(new URL(url, document.baseURI).href, String(name), String(features))
    return null
  }
  for (const [owner, method, permission] of GUARDED) {
    const object = owner() as Record<string, (...args: unknown[]) => Promise<unknown>> | undefined
    const original = object?.[method]
    if (!object || !original) continue
    object[method] = async (...args) => {
      const { audio, video } = (args[0] ?? {}) as MediaStreamConstraints
      const mediaTypes = [audio && 'audio', video && 'video'].filter(Boolean)
      if (await askPermission(permission, permission === 'media' ? { mediaTypes } : {}))
        return original.apply(object, args)
      throw new DOMException('Permission denied', 'NotAllowedError')
    }
  }
}
