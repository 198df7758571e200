import { errorText } from '../../shared/error-text.ts'
import type { mainLog } from '../log/main-log.ts'
import type { BackendLease, BackendLeaseRegistry, StartBackend } from './backend-leases.ts'
import { BackendLifetimeWatch, readBackendLifetime } from './backend-lifetime.ts'
import { type CertificatePin, normalizeFingerprint } from './certificate-pins.ts'
import type { HttpFetch } from './readiness.ts'
import type { ServeHandle } from './serve-backend.ts'

export interface OwnedBackendParts {
  registry: BackendLeaseRegistry
  watches: Map<BackendLease, BackendLifetimeWatch>
  log: typeof mainLog
  secret: string
  fetch: HttpFetch
  reapOrphans(): Promise<unknown>
  trustHost(hostname: string): { pin: CertificatePin; release(): void }
  serve(): Promise<ServeHandle>
  /** Tells the person why there is no engine; settles with their answer. */
  tellFailure(error: unknown): Promise<unknown>
  quit(): void
}

/** Makes the start of the application's own engine. It answers nothing when that failed: the person was told, and Vesk quits. */
export function ownedBackendStarter(parts: OwnedBackendParts): StartBackend {
  const { registry, watches, log, secret } = parts
  let orphansReaped: Promise<unknown> | undefined

  const serveTrusted = async (pin: CertificatePin) => {
    const handle = await parts.serve().catch((error) => {
      if (!/address already in use/i.test(errorText(error))) throw error
      // Another program took the port before the engine did, and it may be its certificate that was met.
      pin.fingerprint = undefined
      return parts.serve()
    })
    const refuse = async (reason: string) => {
      await handle.cleanup()
      throw new Error(reason)
    }
    if (!handle.certFingerprint)
      return refuse('qva serve started with TLS but did not return a certificate fingerprint')
    const fingerprint = normalizeFingerprint(handle.certFingerprint)
    // The readiness request met the certificate first. Anything but the engine's own word for it is somebody between us.
    if (pin.fingerprint && pin.fingerprint !== fingerprint)
      return refuse('qva serve TLS certificate fingerprint did not match readiness probe')
    pin.fingerprint = fingerprint
    return handle
  }

  return async () => {
    orphansReaped ??= parts
      .reapOrphans()
      .catch((error) => log.error('[orphan-marlod] the scan for orphaned marlod failed:', error))
    await orphansReaped

    const { pin, release } = parts.trustHost('127.0.0.1')
    let handle: ServeHandle
    try {
      handle = await serveTrusted(pin)
    } catch (error) {
      release()
      log.error('qva serve failed to start', error)
      // A quit waits for this start, which then must not wait for the person.
      if (!registry.quitting) await Promise.race([registry.quitBegun, parts.tellFailure(error)])
      parts.quit()
      return null
    }

    let watch: BackendLifetimeWatch | undefined
    const cleanup = async () => {
      watch?.stop()
      try {
        return await handle.cleanup()
      } finally {
        release()
      }
    }
    const lease = registry.create({ ...handle, cleanup }, secret)
    watch = new BackendLifetimeWatch(lease, registry, () => readBackendLifetime(lease, parts.fetch), log)
    watches.set(lease, watch)
    handle.process.once('exit', () => {
      watch.stop()
      watches.delete(lease)
    })
    watch.start()
    return lease
  }
}
