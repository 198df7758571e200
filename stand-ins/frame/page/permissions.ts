/** A page wants to use something, or only wants to know whether it might. */
export type PermissionQuestion =
  | { kind: 'request'; permission: string; mediaTypes?: ('audio' | 'video')[] }
  | { kind: 'check'; permission: string; mediaType?: 'audio' | 'video' }

type Ask = (question: PermissionQuestion) => Promise<boolean>
// biome-ignore lint/suspicious/noExplicitAny: any call of the web's own
type Call = (...args: any[]) => unknown

/** What the web calls otherwise than the application does. */
const CHECKED_AS: Record<string, { permission: string; mediaType?: 'audio' | 'video' }> = {
  camera: { permission: 'media', mediaType: 'video' },
  microphone: { permission: 'media', mediaType: 'audio' },
  'clipboard-write': { permission: 'clipboard-sanitized-write' },
}

/** Calls that answer with a promise: where they are, and the permission that they need. */
const PROMISING = [
  ['MediaDevices', 'getUserMedia', 'media'],
  ['MediaDevices', 'getDisplayMedia', 'display-capture'],
  ['Clipboard', 'write', 'clipboard-sanitized-write'],
  ['Clipboard', 'writeText', 'clipboard-sanitized-write'],
  ['Clipboard', 'read', 'clipboard-read'],
  ['Clipboard', 'readText', 'clipboard-read'],
] as const

/** Only secure pages have some of these. */
const prototypeOf = (name: string) => (Reflect.get(globalThis, name) as { prototype: object } | undefined)?.prototype

function wrap(owner: object | undefined, method: string, call: (original: Call, ...args: Parameters<Call>) => unknown) {
  const original = owner && (Reflect.get(owner, method) as Call | undefined)
  if (!owner || !original) return
  Reflect.set(owner, method, function (this: unknown, ...args: unknown[]) {
    return call(original.bind(this), ...args)
  })
}

/** Chromium would ask the person, so the web's calls ask the application first. */
export function askBeforeUse(ask: Ask): void {
  const request = (permission: string) => ask({ kind: 'request', permission })

  for (const [owner, method, permission] of PROMISING)
    wrap(prototypeOf(owner), method, async (original, ...args) => {
      const mediaTypes = (['audio', 'video'] as const).filter((type) => args[0]?.[type])
      if (await ask({ kind: 'request', permission, ...(permission === 'media' && { mediaTypes }) }))
        return original(...args)
      throw new DOMException('Permission denied', 'NotAllowedError')
    })

  wrap(prototypeOf('Geolocation'), 'getCurrentPosition', (original, found, failed, options) => {
    void request('geolocation').then((isGranted) =>
      isGranted ? original(found, failed, options) : failed?.({ code: 1, message: 'User denied Geolocation' }),
    )
  })

  wrap(globalThis.Notification, 'requestPermission', async () =>
    (await request('notifications')) ? 'granted' : 'denied',
  )

  wrap(prototypeOf('Permissions'), 'query', async (original, wanted: { name: string }) => {
    const status = await original(wanted)
    const isGranted = await ask({ kind: 'check', ...(CHECKED_AS[wanted.name] ?? { permission: wanted.name }) })
    return Object.defineProperty(status, 'state', { value: isGranted ? 'granted' : 'denied' })
  })
}
