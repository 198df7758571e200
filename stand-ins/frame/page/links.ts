import type { Host } from './host.ts'
import { atEnd } from './input.ts'

/** A link that would open another window goes to the main process instead, which refuses it or sends it elsewhere. */
export function watchLinks(host: Host): void {
  for (const type of ['click', 'auxclick'] as const)
    addEventListener(
      type,
      (event) => {
        const link = event
          .composedPath()
          .find((part): part is HTMLAnchorElement => part instanceof HTMLAnchorElement && part.href !== '')
        if (!link || link.hasAttribute('download')) return
        const { button, ctrlKey, metaKey, shiftKey } = event
        const leaves =
          (link.target !== '' && !['_self', '_top', '_parent'].includes(link.target)) || ctrlKey || metaKey || shiftKey
        if (button === 2 || (button === 0 && !leaves)) return
        atEnd(event, () => {
          event.preventDefault()
          host.send('open-window', link.href, link.target, '', 'foreground-tab')
        })
      },
      true,
    )
}

/** An address that only another program can open makes no request, so the main process would never hear of it. */
export function watchLeaving(host: Host): void {
  navigation?.addEventListener('navigate', (event) => {
    const { url } = event.destination
    if (/^(https?|file|about|blob|data):/.test(url)) return
    event.preventDefault()
    host.send('leave-for', url)
  })
}
